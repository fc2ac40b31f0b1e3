import type { PagePoint } from '../../document/records/point'
import { resizeCursorAtPoint, rotateCursorAtPoint } from './handles/cursors'
import { hitTestLabelOrNode, type ToolContext } from './tool-context'

/** Updates the hover highlight and returns the CSS cursor of a handle under the point, if any. */
export function updateHoverCursor(context: ToolContext, point: PagePoint): string | null {
  const { editor } = context
  if (editor.state.nodeEditState) {
    editor.setHoveredNode(null)
    return null
  }
  updateHoverHighlight(context, point)
  return resizeCursorAtPoint(editor, point) ?? rotateCursorAtPoint(editor, point)
}

function updateHoverHighlight(context: ToolContext, point: PagePoint): void {
  const { editor } = context
  const hit = hitTestLabelOrNode(context, point)
  editor.setHoveredNode(hit && !editor.state.selectedIds.has(hit.id) ? hit.id : null)
}
