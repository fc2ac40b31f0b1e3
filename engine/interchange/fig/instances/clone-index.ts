/*
 * Keeps a reverse index from each source node to the nodes cloned from it, so that changes can be
 * carried to clones without searching the graph. An index can start empty and be fed piecemeal,
 * and a full scan of a scope can complete it later. `forEachClone` then follows the index from
 * source to clone, and from there to clones of that clone. Entries are added but not removed here,
 * so readers look up each id in the graph again.
 */
import type { SceneGraph } from '../../../document/graph/scene-graph'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNode } from '../../../document/records/scene-node'
import { nodesInScope, type Scope } from './scope'

/** The clones of each source: the nodes whose `componentId` names it. Entries may be outdated. */
export interface CloneIndex {
  clones: Map<NodeId, Set<NodeId>>
  /**
   * Tells whether the full scan has run. An index with entries can still be incomplete.
   */
  isComplete: boolean
}

export function createCloneIndex(): CloneIndex {
  return { clones: new Map(), isComplete: false }
}

export function buildCloneIndex(graph: SceneGraph, scope: Scope): CloneIndex {
  const index = createCloneIndex()
  completeCloneIndex(graph, index, scope)
  return index
}

export function clonesOf(index: CloneIndex, sourceId: NodeId): Iterable<NodeId> {
  return index.clones.get(sourceId) ?? []
}

/**
 * Indexing a node twice has no effect, as the ids are in sets. If its `componentId` has changed in
 * between, it is listed under both sources.
 */
export function indexClones(index: CloneIndex, nodes: Iterable<SceneNode>): void {
  for (const { id, componentId } of nodes) {
    if (!componentId) continue
    index.clones.set(componentId, (index.clones.get(componentId) ?? new Set<NodeId>()).add(id))
  }
}

export function addToCloneIndex(graph: SceneGraph, ids: Iterable<NodeId>, index: CloneIndex): void {
  indexClones(index, existingNodes(graph, ids))
}

export function indexSubtreeClones(graph: SceneGraph, rootId: NodeId, index: CloneIndex): void {
  const breadthFirst = existingNodes(graph, [rootId])
  // The array grows while it is iterated, and `for...of` also reaches the appended children, so
  // the whole subtree is collected level by level.
  for (const node of breadthFirst) breadthFirst.push(...graph.getChildren(node.id))
  indexClones(index, breadthFirst)
}

/** Scans the scope once for each index. */
export function completeCloneIndex(graph: SceneGraph, index: CloneIndex, scope: Scope): void {
  if (index.isComplete) return
  // Once set, later calls return at once, even with another scope. Nodes created afterwards must
  // be added through the other functions.
  index.isComplete = true
  indexClones(index, nodesInScope(graph, scope))
}

/** Visits each clone of the start nodes once, breadth-first and at any depth, with its source. */
export function forEachClone(
  graph: SceneGraph,
  index: CloneIndex,
  startIds: Iterable<NodeId>,
  visit: (source: SceneNode, clone: SceneNode) => void,
): void {
  // Serves as both start list and work list: clones pushed below are processed as sources in turn.
  // If B is a clone of A and C one of B, starting at A visits A with B, then B with C.
  const queue = [...startIds]
  const visited = new Set<NodeId>()
  for (const sourceId of queue) {
    const source = graph.getNode(sourceId)
    if (!source) continue
    for (const cloneId of clonesOf(index, sourceId)) {
      const clone = graph.getNode(cloneId)
      // Skips clones that have left the graph, and those already visited, which also ends the walk
      // on a cycle.
      if (!clone || visited.has(cloneId)) continue
      visited.add(cloneId)
      // The visitor runs before the clone's own clones are reached, so they see the clone as the
      // visitor left it.
      visit(source, clone)
      queue.push(cloneId)
    }
  }
}
