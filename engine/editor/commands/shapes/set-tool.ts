import type { EditorTool } from '../../../document/records/state/editor-state'
import type { EditorCommandContext } from '../../command-context'

export function setTool(context: EditorCommandContext, tool: EditorTool): void {
  context.setActiveTool(tool)
}
