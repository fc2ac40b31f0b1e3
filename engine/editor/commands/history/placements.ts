/*
 * Makes moves between parents undoable. The caller captures placements, moves the nodes itself and
 * then pushes the entry, which captures the same ids again; undo applies the first map and redo
 * the second. Slot and position are kept together because x and y only have a meaning within the
 * recorded parent.
 */
import { type ChildSlot, childSlotOf, moveToSlots } from '../../../document/graph/child-slots'
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { Point } from '../../../document/records/point'
import type { NodeLookup } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { applyChanges } from './changes-entry'

/** A node's parent, its index there and its position in that parent's coordinates. */
export type Placement = ChildSlot & Point

export function capturePlacements(
  graph: NodeLookup,
  ids: Iterable<NodeId>,
): Map<NodeId, Placement> {
  const placements = new Map<NodeId, Placement>()
  for (const node of existingNodes(graph, ids)) {
    const slot = childSlotOf(graph, node)
    if (slot) placements.set(node.id, { ...slot, x: node.x, y: node.y })
  }
  return placements
}

function applyPlacements(
  context: EditorCommandContext,
  placements: ReadonlyMap<NodeId, Placement>,
): void {
  // Must be collected before `moveToSlots` reparents the nodes. When a move from A to B is undone,
  // B is the parent that the node leaves, and the placements name only A.
  const leftParentIds = new Set<NodeId>()
  for (const [id, { parentId }] of placements) {
    const currentId = context.graph.getNode(id)?.parentId
    if (currentId && currentId !== parentId) leftParentIds.add(currentId)
  }
  moveToSlots(context.graph, placements)
  const positions = new Map([...placements].map(([id, { x, y }]) => [id, { x, y }]))
  applyChanges(context, positions, [...placements.keys(), ...leftParentIds])
}

/**
 * Records a move between parents that was already made, from `before` to where the nodes are now,
 * and runs the layout for it.
 */
export function pushPlacementsEntry(
  context: EditorCommandContext,
  label: string,
  before: ReadonlyMap<NodeId, Placement>,
): void {
  // Read before the layouts below run, so redo starts from the positions that the move itself
  // gave.
  const after = capturePlacements(context.graph, before.keys())
  if (after.size === 0) return
  // The old parent has lost a child, so its layout must run as well as that of the moved nodes.
  const oldParentIds = [...before.values()].map(({ parentId }) => parentId)
  const layoutIds = new Set([...after.keys(), ...oldParentIds])
  for (const id of layoutIds) context.runLayoutForNode(id)
  context.undo.push({
    label,
    forward: () => applyPlacements(context, after),
    inverse: () => applyPlacements(context, before),
  })
}
