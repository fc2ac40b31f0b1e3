import { boundsOfRects, rectCenter } from '../../../document/geometry/bounds'
import { pointInNode } from '../../../document/geometry/hit-test'
import { pageToLocal } from '../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { ancestorsOf, existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { LocalPoint, PagePoint } from '../../../document/records/point'
import { clipsChildren, type SceneNode } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { getSelectedNode } from '../navigation/selection'

/**
 * The parent for new nodes: the entered container, else the one selected container or the parent of
 * the one selected node, else the page. Nodes go beside `copies` of themselves, beside a locked
 * container, and beside one that would clip them away at their point, not inside.
 */
export function pasteTargetId(
  context: EditorCommandContext,
  point?: PagePoint | null,
  copies: ReadonlySet<NodeId> = new Set(),
): NodeId {
  const { graph, state } = context
  const enteredId = state.enteredContainerId
  const id = enteredId !== null && graph.getNode(enteredId) ? enteredId : null
  const targetId = id ?? selectedTargetId(context, copies) ?? state.currentPageId
  const target = graph.getNode(targetId)
  // Auto layout ignores the point.
  const isPlaced = point && target?.layoutMode === 'NONE'
  const isClosed = (node: SceneNode) =>
    node.locked || (isPlaced && clipsChildren(node) && !pointInNode(point.x, point.y, node, graph))
  const path = [...(target ? [target] : []), ...ancestorsOf(graph, targetId)]
  // There is nothing beside a locked page.
  return path.findLast((node) => node.type !== 'CANVAS' && isClosed(node))?.parentId ?? targetId
}

function selectedTargetId(
  context: EditorCommandContext,
  copies: ReadonlySet<NodeId>,
): NodeId | null {
  const selected = getSelectedNode(context)
  if (!selected || selected.type === 'CANVAS') return null
  const { id, parentId } = selected
  return context.graph.isContainer(id) && !copies.has(id) ? id : parentId
}

export function pointInTarget(graph: SceneGraph, targetId: NodeId, point: PagePoint): LocalPoint {
  const target = graph.getNode(targetId)
  return target ? pageToLocal(target, graph, point) : { x: point.x, y: point.y }
}

/** Moves siblings together, so that the union of their unrotated boxes is centered on the point. */
export function centerNodesAt(graph: SceneGraph, ids: readonly NodeId[], point: LocalPoint): void {
  const nodes = existingNodes(graph, ids)
  const center = rectCenter(boundsOfRects(nodes))
  for (const { id, x, y } of nodes) {
    graph.updateNode(id, { x: x + point.x - center.x, y: y + point.y - center.y })
  }
}

/** Centers siblings in their parent if they would lie outside its box. A page has none. */
export function bringIntoParent(graph: SceneGraph, parentId: NodeId, ids: readonly NodeId[]): void {
  const parent = graph.getNode(parentId)
  if (!parent || parent.type === 'CANVAS') return
  const { x, y, width, height } = boundsOfRects(existingNodes(graph, ids))
  const isOutside = x >= parent.width || x + width <= 0 || y >= parent.height || y + height <= 0
  if (isOutside) centerNodesAt(graph, ids, { x: parent.width / 2, y: parent.height / 2 })
}
