/*
 * Keeps the graph's map from a component's id to the ids of its instances in step with the nodes.
 */
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'

/** Lists an INSTANCE under its component; any other node is ignored. */
export function indexInstance(graph: GraphCore, { id, type, componentId }: SceneNode): void {
  if (type !== 'INSTANCE' || !componentId) return
  const instanceIds = graph.instanceIndex.get(componentId) ?? new Set()
  graph.instanceIndex.set(componentId, instanceIds.add(id))
}

/**
 * Finds the entry through the node's current type and component, so call it before either changes.
 */
export function unindexInstance(graph: GraphCore, node: SceneNode): void {
  if (node.type === 'INSTANCE' && node.componentId)
    graph.instanceIndex.get(node.componentId)?.delete(node.id)
}
