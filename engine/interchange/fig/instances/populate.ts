import type { SceneGraph } from '../../../document/graph/scene-graph'
import { closestNode, subtreeNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { resolveMainComponent } from '../values/main-component'
import { assertWithinNodeLimit } from './node-limit'
import type { Scope } from './scope'

/** Fills instances with clones of their sources. Given `rootIds`, returns their subtrees' ids. */
export function populateEmptyInstances(
  graph: SceneGraph,
  nodeLimit: number,
  rootIds?: readonly NodeId[],
): Scope {
  const visited = new Set<NodeId>()
  function fill(node: SceneNode | undefined): void {
    if (node?.type !== 'INSTANCE' || node.childIds.length > 0 || visited.has(node.id)) return
    visited.add(node.id)
    const source = graph.getMainComponent(node.id)
    if (!source) return
    for (const dependency of [source, ...graph.getChildren(source.id)]) fill(dependency)
    if (node.childIds.length > 0 || liesInOwnComponent(graph, node)) return
    graph.populateInstanceChildren(node.id, source.id, 'fig-import')
    assertWithinNodeLimit(graph.nodes.size, nodeLimit)
  }

  if (!rootIds) {
    // The map's iterator also reaches the nodes that are created on the way.
    for (const node of graph.getAllNodes()) fill(node)
    return undefined
  }
  const queue = new Set(rootIds)
  for (const id of queue) {
    fill(graph.getNode(id))
    for (const childId of graph.getNode(id)?.childIds ?? []) queue.add(childId)
  }
  return new Set(subtreeNodes(graph, rootIds).map(({ id }) => id))
}

/** Whether the instance lies inside its own component, so that filling it would never end. */
export function liesInOwnComponent(graph: SceneGraph, instance: SceneNode): boolean {
  const componentId = resolveMainComponent(graph, instance.id)
  const isOfComponent = ({ id }: SceneNode) => resolveMainComponent(graph, id) === componentId
  return closestNode(graph, instance.parentId ?? '', isOfComponent) !== undefined
}
