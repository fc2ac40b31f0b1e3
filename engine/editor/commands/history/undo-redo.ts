import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { validateEnteredContainer } from '../navigation/entered-container'
import { finishEdits } from './finish-edits'

export function undoAction(context: EditorCommandContext): void {
  const { editingTextId } = context.state
  finishEdits(context)
  // Ending the edit of a new, empty text has already taken back its creation.
  const isTextRemoved = editingTextId !== null && !context.graph.getNode(editingTextId)
  if (!isTextRemoved) context.undo.undo()
  validateEnteredContainer(context)
  context.requestRender()
}

export function redoAction(context: EditorCommandContext): void {
  finishEdits(context)
  context.undo.redo()
  validateEnteredContainer(context)
  context.requestRender()
}

export function pushUndoEntry(context: EditorCommandContext, entry: UndoEntry): void {
  context.undo.push(entry)
}
