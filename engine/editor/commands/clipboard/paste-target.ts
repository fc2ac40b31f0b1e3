import { boundsOfRects, rectCenter } from '../../../document/geometry/bounds'
import { pageToLocal, parentOf } from '../../../document/geometry/node-transform'
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { LocalPoint, PagePoint } from '../../../document/records/point'
import type { EditorCommandContext } from '../../command-context'
import { getSelectedNode } from '../navigation/selection'

/**
 * The parent for pasted nodes: the entered container, else the one selected container or the
 * selected node's parent, else the page.
 */
export function pasteTargetId(context: EditorCommandContext): NodeId {
  const { graph, state } = context
  const enteredId = state.enteredContainerId
  if (enteredId !== null && graph.getNode(enteredId)) return enteredId
  const selected = getSelectedNode(context)
  if (!selected || selected.type === 'CANVAS') return state.currentPageId
  if (graph.isContainer(selected.id)) return selected.id
  return parentOf(selected, graph)?.id ?? state.currentPageId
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
