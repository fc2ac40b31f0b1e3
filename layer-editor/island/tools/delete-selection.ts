import { canDeleteSelection, editingLocked } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { selectionHasProtected } from '../structure/protected-nodes'

/** Deletes the floating paste in the clean view, else the selected layers. */
export function deleteSelection(island: Island): void {
  if (island.store.getState().viewMode === 'clean') {
    if (canDeleteSelection(island)) island.repairCanvases.clean.deletePaste()
  } else if (!editingLocked(island) && !selectionHasProtected(island)) {
    finishTextEdit(island)
    island.editor.deleteSelected()
  }
}
