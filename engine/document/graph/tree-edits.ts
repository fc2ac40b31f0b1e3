import { absoluteBoxOrigin, boxOriginInParent, parentOf } from '../geometry/node-transform'
import { clamp } from '../records/clamp'
import type { NodeId } from '../records/node-id'
import type { SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { indexInstance, unindexInstance } from './instance-index'
import { isDescendant } from './traversal'

// Removal replaces the list, so a caller may move or delete nodes while it iterates `childIds`.
function unlink(graph: GraphCore, node: SceneNode): void {
  const parent = parentOf(node, graph)
  const index = parent?.childIds.indexOf(node.id) ?? -1
  if (parent && index >= 0) parent.childIds = parent.childIds.toSpliced(index, 1)
}

/** The node and its new parent, or null when the move would break the tree. */
function resolveMove(
  graph: GraphCore,
  id: NodeId,
  parentId: NodeId,
): { node: SceneNode; parent: SceneNode } | null {
  const node = graph.getNode(id)
  const parent = graph.getNode(parentId)
  if (!node || !parent || id === graph.rootId || isDescendant(graph, parentId, id)) return null
  return { node, parent }
}

export function registerNode(
  graph: GraphCore,
  node: SceneNode,
  parentId: NodeId | null,
): SceneNode {
  node.parentId = parentId
  graph.nodes.set(node.id, node)
  // A restored node may still have a cached position from before it was deleted.
  graph.absPosCache.delete(node.id)
  indexInstance(graph, node)
  graph.emitter.emit('node:created', node)
  return node
}

/** Puts a new record on top of its parent's children, in place of any node with the same id. */
export function addNode(
  graph: GraphCore,
  node: SceneNode,
  requestedParentId: NodeId | null,
): SceneNode {
  // Children add themselves when they are created. Keeping `childIds` from a copied record would
  // give those children two parents.
  node.childIds = []
  const replaced = graph.getNode(node.id)
  const wouldCycle = requestedParentId !== null && isDescendant(graph, requestedParentId, node.id)
  const parentId = wouldCycle ? (replaced?.parentId ?? null) : requestedParentId
  const siblingIds = parentId === null ? undefined : graph.getNode(parentId)?.childIds
  if (replaced) {
    unindexInstance(graph, replaced)
    graph.clearAbsPosCache()
    if (replaced.parentId !== parentId) unlink(graph, replaced)
  }
  // Only a replaced node can be listed already. Scanning the siblings for every new node would make
  // loading quadratic.
  if (!replaced || !siblingIds?.includes(node.id)) siblingIds?.push(node.id)
  return graph.registerNode(node, parentId)
}

export function reparentNode(graph: GraphCore, id: NodeId, parentId: NodeId): void {
  const move = resolveMove(graph, id, parentId)
  if (!move || move.node.parentId === parentId) return
  const { node, parent } = move
  const oldParentId = node.parentId
  const pageBox = { ...absoluteBoxOrigin(node, graph), width: node.width, height: node.height }
  Object.assign(node, boxOriginInParent(pageBox, parent, graph))
  unlink(graph, node)
  node.parentId = parentId
  parent.childIds.push(id)
  graph.clearAbsPosCache()
  graph.emitter.emit('node:reparented', id, oldParentId, parentId)
}

/** Returns the index used and the old parent, or null when the move was rejected. */
function moveToIndex(
  graph: GraphCore,
  id: NodeId,
  parentId: NodeId,
  index: number,
): { usedIndex: number; oldParentId: NodeId | null } | null {
  const move = resolveMove(graph, id, parentId)
  if (!move) return null
  const { node, parent } = move
  const oldParentId = node.parentId
  if (oldParentId !== parentId) graph.clearAbsPosCache()
  unlink(graph, node)
  const usedIndex = clamp(index, 0, parent.childIds.length)
  node.parentId = parentId
  parent.childIds = parent.childIds.toSpliced(usedIndex, 0, id)
  return { usedIndex, oldParentId }
}

export function reorderChild(graph: GraphCore, id: NodeId, parentId: NodeId, index: number): void {
  const move = moveToIndex(graph, id, parentId, index)
  if (move) graph.emitter.emit('node:reordered', id, parentId, move.usedIndex, move.oldParentId)
}

/** Like `reorderChild`, but its event reports the requested index and not the one used. */
export function insertChildAt(graph: GraphCore, id: NodeId, parentId: NodeId, index: number): void {
  const move = moveToIndex(graph, id, parentId, index)
  if (!move) return
  graph.clearAbsPosCache()
  graph.emitter.emit('node:reordered', id, parentId, index, move.oldParentId)
}

export function deleteNode(graph: GraphCore, id: NodeId): void {
  const node = graph.getNode(id)
  if (!node || id === graph.rootId) return
  unlink(graph, node)
  // The list is emptied up front: removing many children one by one would be quadratic.
  const { childIds } = node
  node.childIds = []
  for (const childId of childIds) graph.deleteNode(childId)
  unindexInstance(graph, node)
  graph.nodes.delete(id)
  graph.emitter.emit('node:deleted', id, node)
}
