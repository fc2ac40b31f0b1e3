import { setTextMeasurer } from '../../layout/text-measurer'
import type { GraphicsLibrary } from '../../render/library/graphics-library'
import type { CanvasRenderer } from '../../render/renderer/canvas-renderer'
import { TextEditor } from '../../render/text/editing/text-editor'
import type { EditorCommandContext } from '../command-context'

/** Registers a canvas. Its renderer becomes the current one and measures text for layout. */
export function setGraphicsLibrary(
  { canvases }: EditorCommandContext,
  library: GraphicsLibrary,
  renderer: CanvasRenderer,
): void {
  canvases.library = library
  canvases.current = renderer
  canvases.renderers.add(renderer)
  canvases.textEditor ??= new TextEditor(library)
  canvases.textEditor.setRenderer(renderer)
  setTextMeasurer(renderer.measureTextNode.bind(renderer))
}

export function removeCanvasRenderer(
  { canvases }: EditorCommandContext,
  renderer: CanvasRenderer,
): void {
  canvases.renderers.delete(renderer)
  if (canvases.current === renderer) canvases.current = [...canvases.renderers][0] ?? null
  // A canvas can be recreated during a text edit, and a destroyed renderer cannot shape.
  canvases.textEditor?.setRenderer(canvases.current)
}
