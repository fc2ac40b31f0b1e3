/*
 * Orders instances by a depth-first walk that goes through an instance's component before listing
 * the instance. If B holds an instance of A, that inner instance precedes an instance of B.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { isInScope, nodesInScope, type Scope } from './scope'

/** The instances in scope, each after all instances that its content is cloned from. */
export function instancesInnermostFirst(graph: SceneGraph, scope: Scope): SceneNode[] {
  const instances: SceneNode[] = []
  const visited = new Set<NodeId>()
  function visit(node: SceneNode): void {
    if (visited.has(node.id) || !isInScope(scope, node.id)) return
    // Marked before descending, so a component that contains itself ends the walk. Sources outside
    // the scope are not followed.
    visited.add(node.id)
    if (node.type === 'INSTANCE') {
      const source = graph.getMainComponent(node.id)
      if (source) visit(source)
      instances.push(node)
    }
    for (const child of graph.getChildren(node.id)) visit(child)
  }
  for (const node of nodesInScope(graph, scope)) visit(node)
  return instances
}
