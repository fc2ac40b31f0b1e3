import { useEffect, useEffectEvent, useState } from 'react'

const FIRST_RETRY_MS = 1000
/** Gives up after about a quarter of an hour. */
const LONGEST_DELAY_MS = 512 * FIRST_RETRY_MS

interface ImageFailure {
  readonly failed: boolean
  /** The handler of the image's error event. */
  onError(): void
  /** Requests the image again immediately. */
  reload(): void
}

/**
 * Whether an image failed to load. The service may only have been unreachable for a moment, so a
 * failed image is requested again in the background, at growing intervals.
 */
export function useImageFailure(
  src: string,
  /** Called when the image fails. The returned function is called once it loads or is removed. */
  onUnavailable?: () => () => void,
): ImageFailure {
  const [failedSrc, setFailedSrc] = useState<string>()
  const failed = failedSrc === src
  const reportUnavailable = useEffectEvent(() => onUnavailable?.())

  useEffect(() => {
    if (!failed) return
    const reportAvailable = reportUnavailable()
    const image = new Image()
    let delay = FIRST_RETRY_MS
    let timer: ReturnType<typeof setTimeout> | undefined
    const retryLater = () => {
      if (delay > LONGEST_DELAY_MS) return
      timer = setTimeout(() => {
        image.src = src
      }, delay)
      delay *= 2
    }
    image.onload = () => setFailedSrc(undefined)
    image.onerror = retryLater
    retryLater()
    return () => {
      clearTimeout(timer)
      image.onload = null
      image.onerror = null
      image.src = ''
      reportAvailable?.()
    }
  }, [failed, src])

  return {
    failed,
    onError: () => setFailedSrc(src),
    reload: () => setFailedSrc(undefined),
  }
}
