import { parentOf } from '../geometry/node-transform'
import type { NodeId } from '../records/node-id'
import type { NodeLookup, SceneNode } from '../records/scene-node'
import type { SceneGraph } from './scene-graph'

/** A node's place in the tree. */
export interface ChildSlot {
  parentId: NodeId
  index: number
}

/** Null for a node without a parent. */
export function childSlotOf(graph: NodeLookup, node: SceneNode): ChildSlot | null {
  const parent = parentOf(node, graph)
  return parent ? { parentId: parent.id, index: parent.childIds.indexOf(node.id) } : null
}

/** Puts several nodes back into slots that were recorded at one moment. */
export function moveToSlots(graph: SceneGraph, slots: ReadonlyMap<NodeId, ChildSlot>): void {
  const isInSlot = (id: NodeId, { parentId, index }: ChildSlot) =>
    graph.getNode(parentId)?.childIds[index] === id
  const ascending = [...slots].sort(([, a], [, b]) => a.index - b.index)
  if (ascending.every(([id, slot]) => isInSlot(id, slot))) return
  // All nodes go to the top first, so that none of them shifts an index that is already filled.
  for (const [id, { parentId }] of ascending) {
    if (graph.getNode(id)?.parentId === parentId) graph.reorderChild(id, parentId, Infinity)
    else graph.reparentNode(id, parentId)
  }
  for (const [id, slot] of ascending) {
    if (!isInSlot(id, slot)) graph.reorderChild(id, slot.parentId, slot.index)
  }
}
