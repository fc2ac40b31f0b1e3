import { type ChildSlot, childSlotOf } from '../../../document/graph/child-slots'
import type { NodeId } from '../../../document/records/node-id'
import { valuesEqual } from '../../../document/records/plain-data'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'

/**
 * Moves a node to an index among the parent's other children. It keeps its `x` and `y`, so under
 * another parent it shows somewhere else.
 */
export function reorderChildWithUndo(
  context: EditorCommandContext,
  id: NodeId,
  parentId: NodeId,
  index: number,
): void {
  finishEdits(context)
  const node = context.graph.getNode(id)
  const before = node && childSlotOf(context.graph, node)
  if (!before) return
  const { x, y } = node
  const parentIds = new Set([parentId, before.parentId])

  function moveTo(slot: ChildSlot): void {
    context.graph.reorderChild(id, slot.parentId, slot.index)
    // Auto layout may have placed the node meanwhile.
    const moved = context.graph.getNode(id)
    if (moved && (moved.x !== x || moved.y !== y)) context.graph.updateNode(id, { x, y })
    for (const layoutId of parentIds) context.runLayoutForNode(layoutId)
  }

  moveTo({ parentId, index })
  if (valuesEqual(childSlotOf(context.graph, node), before)) return
  context.undo.push({
    label: 'Reorder',
    forward: () => moveTo({ parentId, index }),
    inverse: () => moveTo(before),
  })
}
