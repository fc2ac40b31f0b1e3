import type { EditorTool } from '../../../engine/document/records/state/editor-state'
import { editingLocked } from '../gates'
import type { Island } from '../island'

const TOOL_CURSORS: Partial<Record<EditorTool, string>> = {
  HAND: 'grab',
  TEXT: 'text',
  RECTANGLE: 'crosshair',
  ELLIPSE: 'crosshair',
  PEN: 'crosshair',
}

/** The CSS cursor of the live canvas; `override` is the pointer input's resize or rotate cursor. */
export function canvasCursor(island: Island, override: string | null): string {
  if (editingLocked(island)) return 'not-allowed'
  if (island.editor.state.editingTextId) return 'text'
  return override ?? TOOL_CURSORS[island.store.getState().activeTool] ?? 'default'
}
