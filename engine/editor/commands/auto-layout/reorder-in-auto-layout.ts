/*
 * Puts a node at an index in an auto layout frame and records the move as one undo entry. Doing,
 * undoing and redoing share one helper, which moves the node and then lays out both the old and
 * the new parent.
 */
import { type ChildSlot, childSlotOf, moveToSlots } from '../../../document/graph/child-slots'
import type { NodeId } from '../../../document/records/node-id'
import type { Point } from '../../../document/records/point'
import { computeLayout } from '../../../layout/auto-layout/compute-layout'
import type { EditorCommandContext } from '../../command-context'

/** Moves a node into an auto layout frame, to an index among the frame's other children. */
export function reorderInAutoLayout(
  context: EditorCommandContext,
  id: NodeId,
  parentId: NodeId,
  index: number,
): void {
  const node = context.graph.getNode(id)
  const parent = context.graph.getNode(parentId)
  const oldSlot = node && childSlotOf(context.graph, node)
  if (!oldSlot || !parent || parent.layoutMode === 'NONE') return
  // A frame can't be moved into its own subtree.
  if (context.graph.isDescendant(parentId, id)) return
  // As a set, it lays out a shared parent once when the node stays in its frame.
  const parentIds = new Set([oldSlot.parentId, parentId])

  function moveTo(slot: ChildSlot, position?: Point): void {
    moveToSlots(context.graph, new Map([[id, slot]]))
    // Only undo passes a position: an old parent without auto layout would not put the node back
    // by itself.
    if (position) context.graph.updateNode(id, position)
    for (const layoutId of parentIds) {
      // `runLayoutForNode` alone would skip an imported instance.
      computeLayout(context.graph, layoutId)
      context.runLayoutForNode(layoutId)
    }
  }

  // Read before the move, because layout overwrites the position.
  const { x, y } = node
  moveTo({ parentId, index })
  context.undo.push({
    label: 'Reorder',
    forward: () => moveTo({ parentId, index }),
    inverse: () => moveTo(oldSlot, { x, y }),
  })
}
