import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { NodeId } from '../../../engine/document/records/node-id'
import { hasVisible } from '../../../engine/document/records/paint'
import type { Editor } from '../../../engine/editor/create-editor'
import { readRgbaPixels, withRasterSurface } from '../../../engine/render/library/raster-surface'
import type { PreviewTile } from '../../island/preview/preview-tile'

/** Draws a tile of a page into a new 2D canvas. Null without a renderer or without the memory. */
export function renderPreviewRegion(
  { renderer }: Editor,
  graph: SceneGraph,
  pageId: NodeId,
  tile: PreviewTile,
): HTMLCanvasElement | null {
  if (!renderer) return null
  const library = renderer.graphicsLibrary
  const element = createTileCanvas(tile)
  // Copying millions of transparent pixels would block the page after every zoom.
  if (!hasVisibleLayer(graph, pageId)) return element
  const { width, height } = element
  const pixels = withRasterSurface(library, width, height, (surface) => {
    const canvas = surface.getCanvas()
    canvas.scale(width / tile.width, height / tile.height)
    canvas.translate(-tile.x, -tile.y)
    renderer.renderSceneToCanvas(canvas, graph, pageId)
    surface.flush()
    return readRgbaPixels(library, surface)
  })
  const context = element.getContext('2d')
  if (!pixels || !context) return null
  const image = context.createImageData(width, height)
  image.data.set(pixels)
  context.putImageData(image, 0, 0)
  return element
}

/** Whether a page, frame or group shows anything but empty groups. */
function hasVisibleLayer(graph: SceneGraph, id: NodeId): boolean {
  return graph
    .getChildren(id)
    .some(
      (node) =>
        node.visible &&
        (!graph.isContainer(node.id) ||
          hasVisible(node.strokes) ||
          hasVisibleLayer(graph, node.id)),
    )
}

/** An empty canvas with the tile's size in pixels. */
export function createTileCanvas({ width, height, scale }: PreviewTile): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.floor(width * scale))
  canvas.height = Math.max(1, Math.floor(height * scale))
  return canvas
}
