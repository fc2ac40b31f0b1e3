import { type ChildSlot, childSlotOf, moveToSlots } from '../../../document/graph/child-slots'
import type { NodeId } from '../../../document/records/node-id'
import { computeLayout } from '../../../layout/auto-layout/compute-layout'
import type { EditorCommandContext } from '../../command-context'
import { applyChanges, type ChangesById } from '../history/changes-entry'
import { captureLayoutBoxes, overwrittenBoxes } from '../history/layout-boxes'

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
  if (context.graph.isDescendant(parentId, id)) return
  const parentIds = new Set([oldSlot.parentId, parentId])

  function moveTo(slot: ChildSlot, boxes: ChangesById = new Map()): void {
    moveToSlots(context.graph, new Map([[id, slot]]))
    applyChanges(context, boxes, [])
    for (const layoutId of parentIds) {
      // `runLayoutForNode` alone would skip an imported instance.
      computeLayout(context.graph, layoutId)
      context.runLayoutForNode(layoutId)
    }
  }

  const { x, y, width, height } = node
  const boxes = captureLayoutBoxes(context.graph, [node, parent])
  moveTo({ parentId, index })
  // The node's own box in any case: moving it back converts its position between the parents.
  const before = overwrittenBoxes(context.graph, boxes).set(id, { x, y, width, height })
  context.undo.push({
    label: 'Reorder',
    forward: () => moveTo({ parentId, index }),
    inverse: () => moveTo(oldSlot, before),
  })
}
