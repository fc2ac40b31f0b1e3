/*
 * Renders one frame to pixels and encodes them as an image. The fonts are awaited first, and the
 * renderer is requested only after that wait, as it may be gone by then.
 */
import type { NodeId } from '../../engine/document/records/node-id'
import type { Editor } from '../../engine/editor/create-editor'
import { encodeImage, type ImageFormat } from './encode-image'
import { renderPixels } from './render-pixels'
import { requireRenderer } from './require-renderer'
import { waitForFonts } from './wait-for-fonts'

/** The canvas frame, whose size is `width` × `height`, as a data URL. */
export async function renderFrameImage(
  editor: Editor,
  frameId: NodeId,
  format: ImageFormat,
  width: number,
  height: number,
): Promise<string> {
  await waitForFonts(editor, editor.graph, frameId)
  const rect = { x: 0, y: 0, width, height }
  // One rect serves as both the part to draw and the canvas size.
  const pixels = renderPixels(requireRenderer(editor), editor.graph, frameId, rect, rect)
  if (typeof pixels === 'string') throw new Error('画布导出失败。 ')
  return encodeImage({ format, width, height, pixels: pixels.buffer as ArrayBuffer })
}
