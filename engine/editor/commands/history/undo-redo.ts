import type { UndoEntry } from '../../../document/undo/undo-manager'
import type { EditorCommandContext } from '../../command-context'
import { validateEnteredContainer } from '../navigation/entered-container'

export function undoAction(context: EditorCommandContext): void {
  context.emitEditorEvent('history:will-change')
  context.undo.undo()
  validateEnteredContainer(context)
  context.requestRender()
}

export function redoAction(context: EditorCommandContext): void {
  context.emitEditorEvent('history:will-change')
  context.undo.redo()
  validateEnteredContainer(context)
  context.requestRender()
}

export function pushUndoEntry(context: EditorCommandContext, entry: UndoEntry): void {
  context.undo.push(entry)
}
