import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../../editor/create-editor'

export type RowDropType = 'reorder-above' | 'reorder-below' | 'make-child'

/** Moves the dragged row's node next to or into the target row's. Returns whether it did. */
export function dropRow(
  editor: Editor,
  sourceId: NodeId,
  targetId: NodeId,
  type: RowDropType,
): boolean {
  const { graph } = editor
  const target = graph.getNode(targetId)
  if (!target || graph.isDescendant(targetId, sourceId)) return false
  if (type === 'make-child' && !graph.isContainer(targetId)) return false

  const parentId =
    type === 'make-child' ? targetId : (target.parentId ?? editor.state.currentPageId)
  // The index counts the siblings that remain once the dragged node is taken out.
  const siblingIds = graph.getNode(parentId)?.childIds.filter((id) => id !== sourceId) ?? []
  const index =
    type === 'make-child'
      ? siblingIds.length
      : siblingIds.indexOf(targetId) + (type === 'reorder-below' ? 1 : 0)
  editor.reorderChildWithUndo(sourceId, parentId, index)
  return true
}
