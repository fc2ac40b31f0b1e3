/*
 * Turns an optional set of node ids into the nodes to visit, and tests single ids against the same
 * set.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'

/** The nodes that a run resolves; undefined is the whole graph. */
export type Scope = Set<NodeId> | undefined

export function nodesInScope(graph: SceneGraph, scope: Scope): SceneNode[] {
  return scope ? existingNodes(graph, scope) : [...graph.getAllNodes()]
}

export function isInScope(scope: Scope, id: NodeId): boolean {
  // An empty set admits no id; only undefined lifts the limit.
  return !scope || scope.has(id)
}
