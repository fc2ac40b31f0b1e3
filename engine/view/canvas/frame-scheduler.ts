/** Runs callbacks together in one animation frame, in the order in which they were scheduled. */
export class FrameScheduler {
  private static readonly byEditor = new WeakMap<object, FrameScheduler>()
  private readonly callbacks = new Set<() => void>()
  private frame: number | null = null

  /** The scheduler that all canvases of the editor share. */
  static of(editor: object): FrameScheduler {
    const scheduler = FrameScheduler.byEditor.get(editor) ?? new FrameScheduler()
    FrameScheduler.byEditor.set(editor, scheduler)
    return scheduler
  }

  schedule(callback: () => void): void {
    this.callbacks.add(callback)
    this.frame ??= requestAnimationFrame(() => this.runCallbacks())
  }

  cancel(callback: () => void): void {
    this.callbacks.delete(callback)
    if (this.callbacks.size > 0 || this.frame === null) return
    cancelAnimationFrame(this.frame)
    this.frame = null
  }

  private runCallbacks(): void {
    this.frame = null
    const due = [...this.callbacks]
    this.callbacks.clear()
    for (const callback of due) callback()
  }
}
