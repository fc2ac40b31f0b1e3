import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../../editor/create-editor'

export interface TreeSelectOptions {
  /** Keep the current selection: toggle the row, or add the range. */
  additive: boolean
  /** Select the visible rows from the anchor to the clicked row. */
  range: boolean
}

/** The selection after a click on the row `id`. */
export function computeTreeSelection(
  rowIds: readonly NodeId[],
  selectedIds: ReadonlySet<NodeId>,
  anchorId: NodeId | null,
  id: NodeId,
  { additive, range }: TreeSelectOptions,
): NodeId[] {
  if (!range || anchorId === null) {
    if (!additive) return [id]
    const toggled = new Set(selectedIds)
    if (!toggled.delete(id)) toggled.add(id)
    return [...toggled]
  }
  const ends = [rowIds.indexOf(anchorId), rowIds.indexOf(id)]
  if (ends.includes(-1)) return [id]
  const between = rowIds.slice(Math.min(...ends), Math.max(...ends) + 1)
  return additive ? [...new Set([...selectedIds, ...between])] : between
}

/** The node's ancestors below the current page, nearest first. */
export function ancestorsOnPage({ graph, state }: Editor, id: NodeId): NodeId[] {
  const ancestors: NodeId[] = []
  let parentId = graph.getNode(id)?.parentId
  while (parentId && parentId !== state.currentPageId) {
    ancestors.push(parentId)
    parentId = graph.getNode(parentId)?.parentId
  }
  return ancestors
}

/** Enters the node's nearest container, so that canvas clicks reach its siblings. */
export function syncCanvasScope(editor: Editor, id: NodeId): void {
  const { graph, state } = editor
  const containerId = ancestorsOnPage(editor, id).find(
    (ancestorId) => graph.isContainer(ancestorId) && !state.protectedNodeIds.has(ancestorId),
  )
  if (containerId) {
    editor.enterContainer(containerId)
  } else if (state.enteredContainerId !== null) {
    state.enteredContainerId = null
    editor.requestRepaint()
  }
}
