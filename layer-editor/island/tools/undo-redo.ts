import { activeRepairCanvas, editingLocked, hasBlockingRequest, usesRepairHistory } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'

export function undoInIsland(island: Island): void {
  stepHistory(island, 'undo')
}

export function redoInIsland(island: Island): void {
  stepHistory(island, 'redo')
}

function stepHistory(island: Island, step: 'undo' | 'redo'): void {
  if (hasBlockingRequest(island)) return
  if (usesRepairHistory(island)) {
    activeRepairCanvas(island)[step]()
  } else if (!editingLocked(island)) {
    // Typed text becomes an undo entry only when it is committed.
    finishTextEdit(island)
    if (step === 'undo') island.editor.undoAction()
    else island.editor.redoAction()
  }
}
