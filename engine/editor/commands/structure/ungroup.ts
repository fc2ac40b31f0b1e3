/*
 * Dissolves the selected group into its parent. The children take over the group's place in the
 * stacking order, and a turned or flipped group hands its orientation on to them. Their
 * arrangement is captured once before and once after the change, and undo and redo switch between
 * these two captures instead of computing the move again.
 */
import { isUpright } from '../../../document/geometry/node-transform'
import { orientationOutside } from '../../../document/geometry/orientation'
import type { NodeId } from '../../../document/records/node-id'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { getSelectedNode, select } from '../navigation/selection'
import {
  captureArrangement,
  removeContainer,
  restoreArrangement,
  restoreContainer,
} from './container-contents'

/** Replaces the one selected group with its children, and selects them. */
export function ungroupSelected(context: EditorCommandContext): void {
  finishEdits(context)
  const { graph } = context
  const group = getSelectedNode(context)
  if (group?.type !== 'GROUP') return
  const children = graph.getChildren(group.id)
  const childIds = children.map(({ id }) => id)
  const grouped = captureArrangement(graph, childIds)
  const removed = removeContainer(context, group.id)
  if (!removed) return

  const layOutAndSelect = (ids: readonly NodeId[]) => {
    context.runLayoutForNode(removed.parentId)
    select(context, ids)
  }
  children.forEach((child, offset) => {
    // Counting up from the group's old index keeps the order: a group at index 2 with three
    // children leaves them at 2, 3 and 4.
    graph.reorderChild(child.id, removed.parentId, removed.index + offset)
    if (!isUpright(group)) graph.updateNode(child.id, orientationOutside(group, child))
  })
  layOutAndSelect(childIds)

  const ungrouped = captureArrangement(graph, childIds)
  context.undo.push({
    label: 'Ungroup',
    forward() {
      removeContainer(context, group.id)
      restoreArrangement(context, ungrouped)
      layOutAndSelect(childIds)
    },
    inverse() {
      // The group has to exist again before its children can be arranged inside it.
      restoreContainer(context, removed)
      restoreArrangement(context, grouped)
      layOutAndSelect([group.id])
    },
  })
}
