import { encode } from 'fast-png'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { BoundsRect, Size } from '../../../engine/document/records/point'
import type { Editor } from '../../../engine/editor/create-editor'
import { type RenderFailure, renderPixels } from '../render-pixels'
import { requireRenderer } from '../require-renderer'
import { yieldToEventLoop } from '../yield-to-event-loop'
import type { PngBytes } from './worker-messages'

const FAILURE_MESSAGES: Record<RenderFailure, string> = {
  draw: 'PSD 图层渲染内存不足，请缩小画布后重试。 ',
  reduce: 'PSD 图层缩放内存不足，请缩小画布后重试。 ',
  read: 'PSD 图层渲染失败。 ',
}

/** The part of the canvas in `rect` with only this node on it. */
export async function renderLayerPng(
  editor: Editor,
  graph: SceneGraph,
  id: NodeId,
  rect: BoundsRect,
  canvasSize: Size,
): Promise<PngBytes> {
  const pixels = renderPixels(requireRenderer(editor), graph, id, rect, canvasSize)
  if (typeof pixels === 'string') throw new Error(FAILURE_MESSAGES[pixels])
  await yieldToEventLoop()
  const png = encodePng(pixels, rect)
  await yieldToEventLoop()
  return png
}

/** The PNG is uncompressed: it only goes to the worker, and compressing takes ten times as long. */
function encodePng(data: Uint8Array, { width, height }: Size): PngBytes {
  try {
    return encode({ width, height, data }, { zlib: { level: 0 } }) as PngBytes
  } catch (cause) {
    throw new Error('PSD 图层 PNG 编码失败。 ', { cause })
  }
}
