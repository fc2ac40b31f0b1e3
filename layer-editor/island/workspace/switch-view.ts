/*
 * Changes which view the user works in, and brings the editor into line with it. A full switch
 * stores the new view, applies its layer visibility, selects its background, and only then lays
 * out the live canvas and reveals the image. Choosing the clean result is a lighter path that
 * leaves the zoom and position alone.
 */
import { hasBlockingRequest, isSeparated } from '../gates'
import type { Island } from '../island'
import { isBlockedByBitmapEdit } from '../notice'
import { finishTextEdit, selectBackground } from '../selection'
import { REGION_SELECTION_OFF, REPAIR_MODE_OFF, type Surface } from '../state'
import { applyViewVisibility } from '../structure/apply-view-visibility'
import { ensureSourceEditGroup } from '../structure/source-edit-group'
import { revealCurrentImage } from './reveal-current-image'
import { setWorkspaceZoom } from './zoom'
import { commitZoomPreview } from './zoom-preview'

/** Makes a surface the current view and selects its background. */
export async function switchView(island: Island, view: Surface): Promise<void> {
  const { store, editor } = island
  commitZoomPreview(island)
  if (hasBlockingRequest(island)) return
  finishTextEdit(island)
  // Choosing the current view again still ends a text edit and selects the background, but resets
  // no modes.
  if (view === store.getState().viewMode) return selectBackground(island)
  if (!isSeparated(island) || isBlockedByBitmapEdit(island, '切换视图')) return

  if (view === 'source') ensureSourceEditGroup(island)
  store.setState({ viewMode: view, noticeText: '', ...REPAIR_MODE_OFF, ...REGION_SELECTION_OFF })
  applyViewVisibility(island)
  selectBackground(island)
  // The live canvas has moved into the other panel.
  await setWorkspaceZoom(island, store.getState().workspaceZoom)
  await revealCurrentImage(island)
  // The island may have been disposed during the awaits above.
  if (!island.disposed) editor.requestRepaint()
}

/** Chooses what the result panel shows. Switching to "clean" keeps a region selection. */
export async function switchResultView(
  island: Island,
  view: 'clean' | 'reconstructed',
): Promise<void> {
  if (view === 'reconstructed') return switchView(island, view)
  const { store, editor } = island
  commitZoomPreview(island)
  if (hasBlockingRequest(island) || !store.getState().currentDocument.clean_background_url) return
  if (isBlockedByBitmapEdit(island, '切换视图')) return
  store.setState({ viewMode: 'clean', ...REPAIR_MODE_OFF })
  applyViewVisibility(island)
  // With nothing selected and the hand tool active, a drag pans the workspace unless a region
  // selection is on.
  editor.clearSelection()
  editor.setTool('HAND')
}
