/*
 * Switches the active tool after ending whatever text edit, repair mode or region selection is
 * under way.
 */
import type { EditorTool } from '../../../engine/document/records/state/editor-state'
import { canChooseTool, isSeparated } from '../gates'
import type { Island } from '../island'
import { isBlockedByBitmapEdit } from '../notice'
import { finishTextEdit } from '../selection'
import { REGION_SELECTION_OFF, REPAIR_MODE_OFF } from '../state'
import { applyViewVisibility } from '../structure/apply-view-visibility'

export function chooseTool(island: Island, tool: EditorTool): void {
  // Both checks come before any change, so a refused switch leaves the current edit and view as
  // they are.
  if (!canChooseTool(island, tool) || isBlockedByBitmapEdit(island, '切换工具')) return
  const { store, editor } = island
  finishTextEdit(island)
  store.setState({ ...REPAIR_MODE_OFF, ...REGION_SELECTION_OFF, enteringRepairMode: false })
  // The clean view gives way to the reconstruction if the document is separated, else to the
  // source.
  if (store.getState().viewMode === 'clean') {
    store.setState({ viewMode: isSeparated(island) ? 'reconstructed' : 'source' })
    applyViewVisibility(island)
  }
  editor.setTool(tool)
}
