import type { Canvas } from 'canvaskit-wasm'
import { encode } from 'fast-png'
import { rectToBounds } from '../../../engine/document/geometry/bounds'
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { BoundsRect, Size } from '../../../engine/document/records/point'
import type { Editor } from '../../../engine/editor/create-editor'
import { drawSupersampled } from '../../../engine/render/export/export-raster'
import type { GraphicsLibrary } from '../../../engine/render/library/graphics-library'
import { readRgbaPixels, withRasterSurface } from '../../../engine/render/library/raster-surface'
import { requireRenderer } from '../require-renderer'
import { yieldToEventLoop } from '../yield-to-event-loop'
import type { PngBytes } from './worker-messages'

const MAX_SUPERSAMPLED_PIXELS = 2_000_000
const RENDER_MEMORY_MESSAGE = 'PSD 图层渲染内存不足，请缩小画布后重试。 '
const SCALE_MEMORY_MESSAGE = 'PSD 图层缩放内存不足，请缩小画布后重试。 '

/** The part of the canvas in `rect` with only this node on it. */
export async function renderLayerPng(
  editor: Editor,
  graph: SceneGraph,
  id: NodeId,
  rect: BoundsRect,
): Promise<PngBytes> {
  const renderer = requireRenderer(editor)
  const pixels = renderPixels(renderer.graphicsLibrary, rect, (canvas) =>
    renderer.renderNodesToCanvas(canvas, graph, [id]),
  )
  await yieldToEventLoop()
  const png = encodePng(pixels, rect)
  await yieldToEventLoop()
  return png
}

function renderPixels(
  library: GraphicsLibrary,
  rect: BoundsRect,
  draw: (canvas: Canvas) => void,
): Uint8Array {
  const isSupersampled = rect.width * rect.height <= MAX_SUPERSAMPLED_PIXELS
  const pixels = withRasterSurface(library, rect.width, rect.height, (surface) => {
    if (!isSupersampled) {
      surface.getCanvas().translate(-rect.x, -rect.y)
      draw(surface.getCanvas())
    } else if (!drawSupersampled(library, surface, rectToBounds(rect), 1, draw)) {
      throw new Error(RENDER_MEMORY_MESSAGE)
    }
    const rgba = readRgbaPixels(library, surface)
    if (!rgba) throw new Error('PSD 图层渲染失败。 ')
    return rgba
  })
  if (!pixels) throw new Error(isSupersampled ? SCALE_MEMORY_MESSAGE : RENDER_MEMORY_MESSAGE)
  return pixels
}

/** Uncompressed: it only travels to the worker, and compressing takes ten times as long. */
function encodePng(data: Uint8Array, { width, height }: Size): PngBytes {
  try {
    return encode({ width, height, data }, { zlib: { level: 0 } }) as PngBytes
  } catch (cause) {
    throw new Error('PSD 图层 PNG 编码失败。 ', { cause })
  }
}
