import type { NodeId } from '../../../document/records/node-id'
import type { NodeLookup } from '../../../document/records/scene-node'

/** Follows `componentId` through instances to the component. A cycle yields the starting id. */
export function resolveMainComponent(graph: NodeLookup, componentId: NodeId): NodeId {
  const visited = new Set<NodeId>()
  for (let id = componentId; !visited.has(id); ) {
    visited.add(id)
    const node = graph.getNode(id)
    if (node?.type !== 'INSTANCE' || !node.componentId) return id
    id = node.componentId
  }
  return componentId
}
