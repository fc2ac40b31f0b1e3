import { readRgbaPixels, withRasterSurface } from '../../engine/render/library/raster-surface'
import type { Island } from '../island/island'
import { buildViewGraph } from '../island/preview/build-view-graph'
import { type Surface, surfaceOf } from '../island/state'

/** The canvas as RGBA, by default as the current view shows it. */
export function viewPixels(
  island: Island,
  surface: Surface = surfaceOf(island.store.getState().viewMode),
): Uint8Array {
  const { graph, pageId } = buildViewGraph(island, surface)
  const { width, height } = island.store.getState().currentDocument.canvas
  const renderer = island.editor.renderer!
  return withRasterSurface(renderer.graphicsLibrary, width, height, (raster) => {
    renderer.renderSceneToCanvas(raster.getCanvas(), graph, pageId)
    return readRgbaPixels(renderer.graphicsLibrary, raster)
  })!
}
