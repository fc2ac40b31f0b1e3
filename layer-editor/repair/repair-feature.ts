import { errorMessageText } from '../../renderer/api/client/error-message-text'
import { activeRepairSurface, isBusy, isSeparated } from '../island/gates'
import type { Island, IslandFeature } from '../island/island'
import { dismissNotice, showNotice } from '../island/notice'
import type { RepairSurface } from '../island/state'
import { isRegionPasted } from './paste-region'
import { readDocumentImage } from './read-document-image'

const SURFACES = ['source', 'clean'] as const

/** Keeps each repair canvas loaded with its image, and the store informed of the active one. */
export function repairFeature(island: Island): IslandFeature {
  const { store, repairCanvases } = island
  const loadedUrls = { source: '', clean: '' }
  let lastAdapter = store.getState().adapter

  function syncCanvases(): void {
    const isRebuilt = store.getState().adapter !== lastAdapter
    lastAdapter = store.getState().adapter
    for (const surface of SURFACES) {
      const url = imageUrl(island, surface)
      // A save can return the URL of our earlier bitmap, which must not replace newer strokes.
      if (url !== loadedUrls[surface] && (isRebuilt || !repairCanvases[surface].hasPainting)) {
        loadedUrls[surface] = url
        loadRepairCanvas(island, surface)
      }
      const isShown = surface === store.getState().viewMode
      repairCanvases[surface].setAccess({
        active: isShown && store.getState().repairMode,
        disabled: !isShown || isBusy(island),
      })
    }
    publishHistory(island)
  }

  return {
    start() {
      island.cleanups.push(
        store.subscribe(syncCanvases),
        repairCanvases.source.store.subscribe(() => publishHistory(island)),
        repairCanvases.clean.store.subscribe((state, previous) => {
          publishHistory(island)
          if (state.pendingPaste !== previous.pendingPaste) publishPaste(island, state.pendingPaste)
        }),
        () => {
          for (const surface of SURFACES) repairCanvases[surface].unload()
        },
      )
      syncCanvases()
    },
  }
}

/** Loads the surface's current image, discarding what was painted. */
export function loadRepairCanvas(island: Island, surface: RepairSurface): void {
  const canvas = island.repairCanvases[surface]
  const url = imageUrl(island, surface)
  if (!url) {
    canvas.unload()
    return
  }
  canvas
    .load(readDocumentImage(island, url), island.store.getState().currentDocument.canvas)
    .catch((error) => showNotice(island, errorMessageText(error, '背景图加载失败。')))
}

/** Empty while the surface's canvas is not needed. */
function imageUrl(island: Island, surface: RepairSurface): string {
  const { currentDocument, viewMode, pinnedSourceUrl } = island.store.getState()
  if (surface === 'clean')
    return (isSeparated(island) && currentDocument.clean_background_url) || ''
  return viewMode === 'source' ? pinnedSourceUrl || currentDocument.source_url : ''
}

function publishHistory(island: Island): void {
  const { dirty, canUndo, canRedo } =
    island.repairCanvases[activeRepairSurface(island)].store.getState()
  const { hasUnappliedBitmapEdit, repairHistory } = island.store.getState()
  const isKnown =
    dirty === hasUnappliedBitmapEdit &&
    canUndo === repairHistory.canUndo &&
    canRedo === repairHistory.canRedo
  if (isKnown) return
  island.store.setState({ hasUnappliedBitmapEdit: dirty, repairHistory: { canUndo, canRedo } })
  // The notice may ask the user to apply or reset what has just been undone.
  if (hasUnappliedBitmapEdit && !dirty) dismissNotice(island)
}

/** Moves the copied selection to the clean background on its paste, and back when that ends. */
function publishPaste(island: Island, pendingPaste: Blob | null): void {
  const { store } = island
  const wasPasted = isRegionPasted(island)
  store.setState({ pendingPaste })
  const isPasted = isRegionPasted(island)
  const { copiedRegion } = store.getState()
  if (!copiedRegion || isPasted === wasPasted) return
  const surface = isPasted ? 'clean' : copiedRegion.surface
  store.setState({ regionSelection: { surface, rect: copiedRegion.rect } })
}
