/*
 * Exports the frame without its background by hiding that node in the live scene graph for the
 * length of one synchronous render. Waiting for fonts comes first, then a check that some layer
 * would be drawn, then hide, export and restore. The graph is the one the editor shows, so the
 * order of these steps matters.
 */
import type { SceneGraph } from '../../engine/document/graph/scene-graph'
import { bytesToBase64 } from '../../engine/document/records/base64'
import type { SceneNode } from '../../engine/document/records/scene-node'
import { exportRaster } from '../../engine/render/export/export-raster'
import { requireRenderer } from '../export/require-renderer'
import { waitForFonts } from '../export/wait-for-fonts'
import type { Island } from '../island/island'
import { applyViewVisibility } from '../island/structure/apply-view-visibility'
import { withoutTracking } from '../island/tracking'

const MAX_OVERLAY_SIDE = 1200

/** The layers above the background as a PNG data URL; empty when none is shown. */
export async function renderOverlayRaster(island: Island): Promise<string> {
  const { editor } = island
  const { adapter, currentDocument } = island.store.getState()
  const { graph, frameId } = adapter
  await waitForFonts(editor, graph, frameId)
  const background = graph.getNode(adapter.protectedNodeId)
  const layers = graph.getChildren(frameId).filter((node) => node !== background)
  // Rendering blocks the page, even when there is nothing to draw.
  if (!background || !layers.some((node) => isDrawn(graph, node))) return ''

  const setBackgroundVisible = (visible: boolean) =>
    withoutTracking(island, () => graph.updateNode(background.id, { visible }))
  const wasVisible = background.visible
  const { width, height } = currentDocument.canvas
  // Only ever shrinks: a 4800 by 2400 canvas gets 0.25 and exports at 1200 by 600, while 800 by
  // 600 keeps scale 1.
  const scale = Math.min(1, MAX_OVERLAY_SIDE / Math.max(width, height))
  // Fetched before the background is hidden, so an error here leaves the scene as it was.
  const renderer = requireRenderer(editor)
  // Nothing below may wait, or the screen would be drawn without its background.
  setBackgroundVisible(false)
  try {
    const png = exportRaster(
      renderer.graphicsLibrary,
      renderer,
      graph,
      editor.state.currentPageId,
      [frameId],
      { scale, format: 'PNG' },
    )
    if (!png) throw new Error('画布导出失败。 ')
    return `data:image/png;base64,${bytesToBase64(png)}`
  } finally {
    // Runs after a failed export too, and puts back the earlier value, since the background may
    // have been hidden already.
    setBackgroundVisible(wasVisible)
    applyViewVisibility(island)
  }
}

/**
 * A hidden node rules out its whole subtree. A visible group without paint of its own counts as
 * soon as one descendant is drawn.
 */
function isDrawn(graph: SceneGraph, node: SceneNode): boolean {
  const hasPaint = node.type === 'TEXT' || node.fills.length > 0 || node.strokes.length > 0
  return (
    node.visible && (hasPaint || graph.getChildren(node.id).some((child) => isDrawn(graph, child)))
  )
}
