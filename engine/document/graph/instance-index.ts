import type { NodeId } from '../records/node-id'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'

/** Lists an INSTANCE under its component; any other node is ignored. */
export function indexInstance(
  graph: GraphCore,
  node: SceneNode,
  componentId: NodeId | null = node.componentId,
): void {
  if (node.type !== 'INSTANCE' || !componentId) return
  const instanceIds = graph.instanceIndex.get(componentId) ?? new Set()
  graph.instanceIndex.set(componentId, instanceIds.add(node.id))
}

export function unindexInstance(graph: GraphCore, node: SceneNode): void {
  if (node.type === 'INSTANCE' && node.componentId)
    graph.instanceIndex.get(node.componentId)?.delete(node.id)
}
