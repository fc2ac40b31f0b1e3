import type { EditorTool } from '../../../document/records/state/editor-state'
import type { EditorCommandContext } from '../../command-context'
import { commitTextEdit } from '../text/text-editing'

/** Choosing another tool ends a text edit, which would otherwise keep the keyboard. */
export function setTool(context: EditorCommandContext, tool: EditorTool): void {
  const { activeTool, editingTextId } = context.state
  if (tool !== activeTool && editingTextId !== null) commitTextEdit(context)
  context.setActiveTool(tool)
}
