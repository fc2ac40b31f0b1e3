import type { Editor } from '../../editor/create-editor'
import type { RenderLayer } from '../../render/renderer/frame'
import { FrameScheduler } from './frame-scheduler'

/** Draws one canvas at most once per animation frame, whenever the editor asks for it. */
export class RenderScheduler {
  private readonly frames: FrameScheduler
  private readonly subscriptions: (() => void)[]

  constructor(
    private readonly editor: Editor,
    layer: RenderLayer,
    private readonly draw: () => void,
  ) {
    this.frames = FrameScheduler.of(editor)
    const events = [
      'render:requested',
      'viewport:changed',
      'repaint:requested',
      'selection:changed',
    ] as const
    this.subscriptions = events
      .filter((name) => layer !== 'scene' || name !== 'selection:changed')
      .map((name) => editor.onEditorEvent(name, () => this.markDirty()))
  }

  markDirty(): void {
    this.frames.schedule(this.onFrame)
  }

  /** The canvas was just drawn outside the schedule, so a pending frame has nothing to add. */
  markRendered(): void {
    this.frames.cancel(this.onFrame)
  }

  pause(): void {
    for (const unsubscribe of this.subscriptions) unsubscribe()
    this.frames.cancel(this.onFrame)
  }

  private readonly onFrame = (): void => {
    if (this.editor.state.loading) this.markDirty()
    else this.draw()
  }
}
