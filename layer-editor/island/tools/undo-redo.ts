import { getEditedText } from '../../../engine/editor/input/text/edited-text'
import { changedRange } from '../../text-style/changed-range'
import { activeRepairCanvas, editingLocked, hasBlockingRequest, usesRepairHistory } from '../gates'
import type { Island } from '../island'

export function undoInIsland(island: Island): void {
  stepHistory(island, 'undo')
}

export function redoInIsland(island: Island): void {
  stepHistory(island, 'redo')
}

/**
 * Runs an undo or redo, which ends a text edit, and resumes that edit with the caret after the
 * change. Otherwise the user's next keys would be shortcuts, and Backspace would delete the layer.
 */
export function keepingCaret(island: Island, step: (island: Island) => void): void {
  const { editor } = island
  const edited = getEditedText(editor)
  const before = edited && { ...edited.state }
  step(island)
  const node = before && editor.graph.getNode(before.nodeId)
  if (!node || editor.state.editingTextId || editingLocked(island)) return
  editor.select([node.id])
  editor.startTextEditing(node.id)
  editor.textEditor?.setCursor(
    node.text === before.text ? before.cursor : changedRange(before.text, node.text).endAfter,
  )
}

function stepHistory(island: Island, step: 'undo' | 'redo'): void {
  if (hasBlockingRequest(island)) return
  if (usesRepairHistory(island)) {
    activeRepairCanvas(island)[step]()
  } else if (!editingLocked(island)) {
    if (step === 'undo') island.editor.undoAction()
    // With nothing to redo, this would only end the text edit, which removes a new text.
    else if (island.editor.undo.canRedo) island.editor.redoAction()
  }
}
