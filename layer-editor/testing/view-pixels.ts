/*
 * Renders an island's document off screen and returns its RGBA bytes. Both exports build a view
 * graph and pass it to `renderView`, which draws it at the size of the current document's canvas.
 */
import { readRgbaPixels, withRasterSurface } from '../../engine/render/library/raster-surface'
import type { Island } from '../island/island'
import { buildViewGraph } from '../island/preview/build-view-graph'
import { type Surface, surfaceOf } from '../island/state'

/** The canvas as RGBA, by default as the current view shows it. */
export function viewPixels(
  island: Island,
  surface: Surface = surfaceOf(island.store.getState().viewMode),
): Uint8Array {
  return renderView(island, buildViewGraph(island, surface))
}

/** The current view, but with text drawn beyond its box too. */
export function unclippedPixels(island: Island): Uint8Array {
  const view = buildViewGraph(island, surfaceOf(island.store.getState().viewMode))
  // A text box of fixed size would cut off its overflow, so such nodes get boxes that grow both
  // ways.
  for (const { id, textAutoResize } of view.graph.getAllNodes())
    if (textAutoResize === 'NONE') view.graph.updateNode(id, { textAutoResize: 'WIDTH_AND_HEIGHT' })
  return renderView(island, view)
}

function renderView(
  island: Island,
  { graph, pageId }: ReturnType<typeof buildViewGraph>,
): Uint8Array {
  const { width, height } = island.store.getState().currentDocument.canvas
  // The editor must already have its renderer when pixels are requested.
  const renderer = island.editor.renderer!
  return withRasterSurface(renderer.graphicsLibrary, width, height, (raster) => {
    renderer.renderSceneToCanvas(raster.getCanvas(), graph, pageId)
    // Read inside the callback, the only place where the raster is in scope.
    return readRgbaPixels(renderer.graphicsLibrary, raster)
  })!
}
