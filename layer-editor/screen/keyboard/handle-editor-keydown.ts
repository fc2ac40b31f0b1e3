import { closeExportMenu } from '../../export/export-menu'
import { isSeparating } from '../../island/gates'
import type { Island } from '../../island/island'
import { cancelProjectRename } from '../../island/sync/rename-project'
import { chooseTool } from '../../island/tools/choose-tool'
import { deleteSelection } from '../../island/tools/delete-selection'
import { keepingCaret, redoInIsland, undoInIsland } from '../../island/tools/undo-redo'
import { startSpaceHand } from '../../island/workspace/pan-workspace'
import { commitZoomPreview } from '../../island/workspace/zoom-preview'
import { copySelectedRegion } from '../../repair/copy-region'
import { hasRegionToPaste, pasteCopiedRegion } from '../../repair/paste-region'
import { activeRepairTool, selectRepairTool } from '../../repair/select-repair-tool'
import { findHiddenTextArea, forwardKeyToCanvasText } from '../canvas/canvas-text-focus'
import { TOOLS } from '../toolbar/tools'

/** Space pans, and Control repeats while it is held for zooming with the wheel. */
const KEYS_THAT_KEEP_ZOOM_PREVIEW = [' ', 'Control']
/** Selects the fields that take typed text or numbers. */
export const TEXT_ENTRY =
  'input:not([type="checkbox"], [type="color"], [type="range"]), textarea, [contenteditable]'

export function handleEditorKeydown(
  island: Island,
  event: KeyboardEvent,
  isPointerOverStage: boolean,
): void {
  if (!KEYS_THAT_KEEP_ZOOM_PREVIEW.includes(event.key)) commitZoomPreview(island)
  if (island.store.getState().revealPhase !== 'idle' || event.isComposing) return
  if (event.key === 'Escape' && dismiss(island)) return
  if (event.target === findHiddenTextArea()) {
    // The engine takes the other keys of a text edit.
    if (runHistoryShortcut(island, event)) event.preventDefault()
    return
  }
  if (isInside(event, `${TEXT_ENTRY}, dialog`)) return

  if (runHistoryShortcut(island, event)) {
    event.preventDefault()
  } else if (isInside(event, 'input:not([type="range"]), select, .ov-popover')) {
    // These controls handle their own keys; only undo and redo, above, apply inside them.
  } else if (island.editor.state.editingTextId) {
    forwardKeyToCanvasText(event)
  } else if (event.code === 'Space') {
    if (isPointerOverStage) startHand(island, event)
  } else if (runRepairShortcut(island, event) || runShortcut(island, event)) {
    event.preventDefault()
  }
}

/** Closes the export menu or cancels the rename; false when neither is open. */
function dismiss(island: Island): boolean {
  const { exportMenuSurface, projectNameDraft } = island.store.getState()
  if (exportMenuSurface) closeExportMenu(island)
  else if (projectNameDraft !== null) cancelProjectRename(island)
  else return false
  return true
}

function startHand(island: Island, event: KeyboardEvent): void {
  if (hasModifier(event) || isSeparating(island)) return
  startSpaceHand(island)
  event.preventDefault()
  event.stopImmediatePropagation()
}

function runHistoryShortcut(island: Island, event: KeyboardEvent): boolean {
  const step = historyStepFor(event)
  if (step) keepingCaret(island, step)
  return step !== null
}

/** The undo or redo that the key is the shortcut of. */
export function historyStepFor(
  event: Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey'>,
): ((island: Island) => void) | null {
  if (!(event.metaKey || event.ctrlKey) || event.key.toUpperCase() !== 'Z') return null
  return event.shiftKey ? redoInIsland : undoInIsland
}

/** Handles the copy, paste and pencil shortcuts. False when the key doesn't apply now. */
function runRepairShortcut(island: Island, event: KeyboardEvent): boolean {
  const key = event.key.toUpperCase()
  const isCommand = event.metaKey || event.ctrlKey
  if (isCommand && key === 'C' && island.store.getState().regionSelection) {
    void copySelectedRegion(island)
  } else if (isCommand && key === 'V' && hasRegionToPaste(island)) {
    void pasteCopiedRegion(island)
  } else if (key === 'P' && !hasModifier(event) && activeRepairTool(island) !== 'pencil') {
    void selectRepairTool(island, 'pencil')
  } else {
    return false
  }
  return true
}

/** False when the key is no shortcut. */
function runShortcut(island: Island, event: KeyboardEvent): boolean {
  const key = event.key.toUpperCase()
  const tool = hasModifier(event) ? undefined : TOOLS.find(({ shortcut }) => shortcut === key)
  if (tool) chooseTool(island, tool.id)
  else if (key === 'DELETE' || key === 'BACKSPACE') deleteSelection(island)
  else return false
  return true
}

function hasModifier({ metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  return metaKey || ctrlKey || altKey
}

function isInside({ target }: Event, selector: string): boolean {
  return target instanceof Element && target.closest(selector) !== null
}
