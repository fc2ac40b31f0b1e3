import type { Editor } from '../../engine/editor/create-editor'
import type { CanvasRenderer } from '../../engine/render/renderer/canvas-renderer'

/** Call it again after every wait: the canvas may have been unmounted meanwhile. */
export function requireRenderer({ renderer }: Editor): CanvasRenderer {
  if (!renderer) throw new Error('画布仍在初始化，请稍后再导出。 ')
  return renderer
}
