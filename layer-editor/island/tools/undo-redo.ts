import { editingLocked, usesRepairHistory } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'

export function undoInIsland(island: Island): void {
  stepHistory(island, 'undo')
}

export function redoInIsland(island: Island): void {
  stepHistory(island, 'redo')
}

function stepHistory(island: Island, step: 'undo' | 'redo'): void {
  if (island.store.getState().exportingFormat) return
  if (usesRepairHistory(island)) {
    island.repairCanvas?.[step]()
  } else if (!editingLocked(island)) {
    // Typed text becomes an undo entry only when it is committed.
    finishTextEdit(island)
    if (step === 'undo') island.editor.undoAction()
    else island.editor.redoAction()
  }
}
