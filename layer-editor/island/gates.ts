import type { NodeId } from '../../engine/document/records/node-id'
import type { EditorTool } from '../../engine/document/records/state/editor-state'
import { hasReconstruction, separationBusy } from '../document/document-status'
import type { RepairCanvas } from '../painting/repair-canvas'
import type { Island } from './island'
import { selectedNode } from './selection'
import type { RepairSurface, Surface } from './state'
import { isProtected, selectionHasProtected } from './structure/protected-nodes'

export function isSeparated(island: Island): boolean {
  return hasReconstruction(island.store.getState().currentDocument)
}

export function isSeparating(island: Island): boolean {
  return separationBusy(island.store.getState().currentDocument)
}

export function inConflict(island: Island): boolean {
  return island.store.getState().saveState === 'conflict'
}

/** Whether layer edits are blocked, because they would be lost or the layers are not on display. */
export function editingLocked(island: Island): boolean {
  const state = island.store.getState()
  return (
    isBusy(island) ||
    state.revealPhase !== 'idle' ||
    state.viewMode === 'clean' ||
    (state.viewMode === 'source' && state.repairMode)
  )
}

/** Whether a request that the screen has to wait for is in flight. */
export function hasBlockingRequest(island: Island): boolean {
  const state = island.store.getState()
  return (
    state.separationRequestPending ||
    state.applyingSourceBitmap ||
    state.applyingBackgroundRepair ||
    state.exportingFormat !== null
  )
}

export function isBusy(island: Island): boolean {
  const { isReloading } = island.store.getState()
  return isReloading || isSeparating(island) || inConflict(island) || hasBlockingRequest(island)
}

export function canEditNode(island: Island, id: NodeId): boolean {
  return !isProtected(island, id) && !editingLocked(island) && !island.store.getState().repairMode
}

export function canEditSelection(island: Island): boolean {
  const node = selectedNode(island)
  return node !== null && canEditNode(island, node.id)
}

export function canChooseTool(island: Island, tool: EditorTool): boolean {
  const { exportingFormat, separationRequestPending, applyingSourceBitmap } =
    island.store.getState()
  if (exportingFormat || inConflict(island)) return false
  return (
    tool === 'HAND' || !(isSeparating(island) || separationRequestPending || applyingSourceBitmap)
  )
}

/** The tool whose button is shown as active. */
export function highlightedTool(island: Island): EditorTool | null {
  const { viewMode, repairMode, activeTool } = island.store.getState()
  return viewMode === 'clean' || repairMode ? null : activeTool
}

/** Whether undo and redo go to the repair canvas instead of the layers. */
export function usesRepairHistory(island: Island): boolean {
  const { viewMode, repairMode } = island.store.getState()
  return viewMode === 'clean' || repairMode
}

export function activeRepairSurface(island: Island): RepairSurface {
  return island.store.getState().viewMode === 'source' ? 'source' : 'clean'
}

export function activeRepairCanvas(island: Island): RepairCanvas {
  return island.repairCanvases[activeRepairSurface(island)]
}

export function canStepHistory(island: Island, step: 'canUndo' | 'canRedo'): boolean {
  if (!usesRepairHistory(island)) {
    const { undo, state } = island.editor
    // Typed text gets its undo entry only when the edit is committed, which undo does first.
    const isTyping = step === 'canUndo' && state.editingTextId !== null
    return !editingLocked(island) && (undo[step] || isTyping)
  }
  const state = island.store.getState()
  return (
    state.repairHistory[step] &&
    !(state.applyingBackgroundRepair || state.applyingSourceBitmap || state.exportingFormat)
  )
}

/** Whether the delete button is enabled. Unlike it, the Delete key also deletes several layers. */
export function canDeleteSelection(island: Island): boolean {
  const { viewMode, pendingPaste, applyingBackgroundRepair } = island.store.getState()
  if (viewMode === 'clean') return pendingPaste !== null && !applyingBackgroundRepair
  return !editingLocked(island) && selectedNode(island) !== null && !selectionHasProtected(island)
}

/** The surface whose background image alone is selected. */
export function selectedImageSurface(island: Island): Surface | null {
  const { viewMode, repairMode, adapter } = island.store.getState()
  if (isSeparating(island) || repairMode || viewMode === 'clean') return null
  return selectedNode(island)?.id === adapter.protectedNodeId ? viewMode : null
}
