interface FrameRequest {
  request(): void
  cancel(): void
}

/** Runs `callback` on the next animation frame, once however often it was requested. */
export function createFrameRequest(callback: () => void): FrameRequest {
  let handle: number | null = null
  return {
    request() {
      handle ??= requestAnimationFrame(() => {
        handle = null
        callback()
      })
    },
    cancel() {
      if (handle !== null) cancelAnimationFrame(handle)
      handle = null
    },
  }
}
