import type { Canvas } from 'canvaskit-wasm'
import { rectToBounds } from '../../engine/document/geometry/bounds'
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import type { NodeId } from '../../engine/document/records/node-id'
import type { BoundsRect, Size } from '../../engine/document/records/point'
import { drawExport, supersamplingFor } from '../../engine/render/export/draw-export'
import { readRgbaPixels, withRasterSurface } from '../../engine/render/library/raster-surface'
import type { CanvasRenderer } from '../../engine/render/renderer/canvas-renderer'

/** The step that failed: drawing or downsampling (out of memory), or reading the pixels back. */
export type RenderFailure = 'draw' | 'reduce' | 'read'

/** The part of the canvas in `rect` with only this node on it, as unpremultiplied RGBA. */
export function renderPixels(
  renderer: CanvasRenderer,
  graph: SceneGraph,
  id: NodeId,
  rect: BoundsRect,
  canvasSize: Size,
): Uint8Array | RenderFailure {
  const library = renderer.graphicsLibrary
  // A layer is drawn as on the whole canvas, or its glyphs would snap to other positions.
  const supersampling = Math.min(supersamplingFor(rect), supersamplingFor(canvasSize))
  const view = { bounds: rectToBounds(rect), scale: 1, supersampling }
  const draw = (canvas: Canvas) => renderer.renderNodesToCanvas(canvas, graph, [id], supersampling)
  try {
    const result = withRasterSurface(library, rect.width, rect.height, (surface) => {
      if (!drawExport(library, surface, view, draw)) return 'draw'
      return readRgbaPixels(library, surface) ?? 'read'
    })
    return result ?? (supersampling > 1 ? 'reduce' : 'draw')
  } catch (error) {
    // The library throws when it runs out of memory.
    console.warn('Rendering an export failed:', error)
    return 'draw'
  }
}
