/*
 * Copies the frame into a separate graph and then sets visibility and background fills there, so a
 * view can be drawn without switching the editor to it.
 */
import type { SceneGraph } from '../../../engine/document/graph/scene-graph'
import type { NodeId } from '../../../engine/document/records/node-id'
import { buildExportScope } from '../../../engine/render/export/export-scope'
import type { Island } from '../island'
import type { ViewMode } from '../state'
import { backgroundFills, groupsHiddenIn } from '../structure/view-content'
import { visibilityOf } from '../structure/visibility'

/** A copy of the canvas as a view shows it, whichever view is the current one. */
export function buildViewGraph(
  island: Island,
  view: ViewMode,
): { graph: SceneGraph; pageId: NodeId } {
  const { frameId, protectedNodeId } = island.store.getState().adapter
  const { graph } = buildExportScope(island.editor.graph, {
    scope: 'selection',
    nodeIds: [frameId],
  })
  // A new map, so images added to one graph later do not appear in the other.
  graph.images = new Map(island.editor.graph.images)
  const hiddenIds = groupsHiddenIn(island, view)
  for (const { id, visible } of graph.getAllNodes()) {
    // A group hidden in the view stays hidden whatever its own visibility is.
    graph.updateNode(id, { visible: !hiddenIds.includes(id) && visibilityOf(island, id, visible) })
  }
  graph.updateNode(protectedNodeId, { fills: backgroundFills(island, view) })
  // The copy must contain its page under the editor's page id.
  return { graph, pageId: island.editor.state.currentPageId }
}
