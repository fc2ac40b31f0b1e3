import type { NodeId } from '../../../document/records/node-id'
import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { validateEnteredContainer } from '../navigation/entered-container'
import { createdTextId } from '../text/text-editing'
import { finishEdits } from './finish-edits'

export function undoAction(context: EditorCommandContext): void {
  const { state, undo } = context
  const { editingTextId } = state
  const depth = undo.undoStack.length
  finishEdits(context)
  // Ending the drawing or the edit of a new, empty text has already taken back its creation.
  if (undo.undoStack.length >= depth) undoWithCreation(context, editingTextId)
  validateEnteredContainer(context)
  context.requestRender()
}

export function redoAction(context: EditorCommandContext): void {
  finishEdits(context)
  redoWithContent(context)
  validateEnteredContainer(context)
  context.requestRender()
}

export function pushUndoEntry(context: EditorCommandContext, entry: UndoEntry): void {
  context.undo.push(entry)
}

/**
 * Undoes a step. If that leaves a new text empty, its creation is undone too, or an invisible layer
 * would remain. A text that was being edited stays, because the caller may resume the edit.
 */
function undoWithCreation({ undo, graph }: EditorCommandContext, editedId: NodeId | null): void {
  undo.undo()
  const id = createdTextId(undo.undoStack.at(-1))
  if (id !== null && id !== editedId && graph.getNode(id)?.text === '') undo.undo()
}

/** Redoes a step. A new text also gets its first content back. */
function redoWithContent({ undo, graph }: EditorCommandContext): void {
  const id = createdTextId(undo.redoStack.at(-1))
  undo.redo()
  if (id !== null && graph.getNode(id)?.text === '') undo.redo()
}
