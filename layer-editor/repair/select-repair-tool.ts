/*
 * Switches the repair tools on, over and off. On the clean view the mode starts at once. On the
 * source view it starts only after a save and the rendering of an overlay, and
 * `enteringRepairMode` marks that time, so that it can be given up and is not started twice.
 */
import { isBusy, isSeparated } from '../island/gates'
import type { Island } from '../island/island'
import { showError, showNotice } from '../island/notice'
import { finishTextEdit } from '../island/selection'
import { REGION_SELECTION_OFF, REPAIR_MODE_OFF } from '../island/state'
import { applyViewVisibility } from '../island/structure/apply-view-visibility'
import { ensureSourceEditGroup } from '../island/structure/source-edit-group'
import { ensureSaved } from '../island/sync/ensure-saved'
import { uncoverFittedImage } from '../island/workspace/fit-workspace'
import { showHiddenPanel } from '../island/workspace/toggle-panel'
import type { RepairTool } from '../painting/brush'
import { renderOverlayRaster } from './render-overlay-raster'

export function canSelectRepairTool(island: Island): boolean {
  const { viewMode } = island.store.getState()
  return (viewMode === 'source' || (viewMode === 'clean' && isSeparated(island))) && !isBusy(island)
}

/** Null outside repair mode. */
export function activeRepairTool(island: Island): RepairTool | null {
  const { repairMode, repairTool } = island.store.getState()
  return repairMode ? repairTool : null
}

/** Enters repair mode or switches tools; choosing the active tool exits the mode. Never rejects. */
export async function selectRepairTool(island: Island, tool: RepairTool): Promise<void> {
  if (!canSelectRepairTool(island)) return
  const { store } = island
  store.setState(REGION_SELECTION_OFF)
  const { repairMode, viewMode, hasUnappliedBitmapEdit } = store.getState()
  if (activeRepairTool(island) === tool) {
    if (hasUnappliedBitmapEdit) showNotice(island, '请先应用或重置当前位图编辑。')
    else store.setState(REPAIR_MODE_OFF)
  } else {
    // Stored before the entry is awaited, so a tool chosen meanwhile is the one that becomes
    // active.
    store.setState({ repairTool: tool })
    if (viewMode === 'source' && !repairMode) await enterSourceRepair(island)
    else store.setState({ repairMode: true })
    await uncoverFittedImage(island)
  }
}

async function enterSourceRepair(island: Island): Promise<void> {
  const { store } = island
  // An entry already under way will pick up the new tool by itself.
  if (store.getState().enteringRepairMode) return
  store.setState({ enteringRepairMode: true })
  // Errors are shown here, which also guarantees that the flag below is cleared.
  await showSourceCanvas(island).catch((error) => showError(island, error))
  store.setState({ enteringRepairMode: false })
}

async function showSourceCanvas(island: Island): Promise<void> {
  const { store } = island
  // Asked again after each wait, since the view, the tool or the island itself may have changed in
  // the meantime.
  const isStillWanted = () => {
    const { enteringRepairMode, viewMode } = store.getState()
    return !island.disposed && enteringRepairMode && viewMode === 'source' && !isBusy(island)
  }
  finishTextEdit(island)
  showHiddenPanel(island, 'source')
  if (!(await ensureSaved(island)) || !isStillWanted()) return
  if (isSeparated(island)) ensureSourceEditGroup(island)
  applyViewVisibility(island)
  const overlayRaster = await renderOverlayRaster(island)
  if (!isStillWanted()) return
  const pinnedSourceUrl = store.getState().currentDocument.source_url
  // Set in one update, so subscribers never see repair mode without its pinned image. The canvas
  // then keeps that URL even if the document's own changes.
  store.setState({ repairMode: true, pinnedSourceUrl, overlayRaster })
}
