import type { EditorCommandContext } from '../../command-context'
import { commitTextEdit } from '../text/text-editing'

/**
 * Ends the drag and the text edit in progress. Call it before reading the document, or the undo
 * entry would restore a state from their middle.
 */
export function finishEdits(context: EditorCommandContext): void {
  context.emitEditorEvent('history:will-change')
  if (context.state.editingTextId !== null) commitTextEdit(context)
}
