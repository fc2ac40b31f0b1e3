import type { Island } from '../island/island'
import { showError, showNotice } from '../island/notice'

/** Whether the paste prompt is shown and the paste shortcut applies. */
export function hasRegionToPaste(island: Island): boolean {
  const { copiedRegion, viewMode } = island.store.getState()
  return copiedRegion !== null && viewMode === 'clean'
}

/** Whether the copied region is in the clean background, and can be applied or undone. */
export function isRegionPasted({ store }: Island): boolean {
  const { copiedRegion, pendingPaste } = store.getState()
  return copiedRegion !== null && copiedRegion.png === pendingPaste
}

/** Pastes into the clean background, at the place it was copied from. Never rejects. */
export async function pasteCopiedRegion(island: Island): Promise<void> {
  const { store } = island
  const { copiedRegion, pastingRegion } = store.getState()
  if (!copiedRegion || !hasRegionToPaste(island) || isRegionPasted(island) || pastingRegion) return
  store.setState({ pastingRegion: true, noticeText: '' })
  try {
    const isPasted = await island.repairCanvases.clean.pasteRegion(
      copiedRegion.png,
      copiedRegion.rect,
    )
    if (!isPasted) showNotice(island, '背景图尚未准备好，无法粘贴区域。')
  } catch (error) {
    showError(island, error)
  } finally {
    store.setState({ pastingRegion: false })
  }
}

/** Discards the copied region and undoes its paste. A paste that was painted over stays. */
export function closePastePrompt(island: Island): void {
  const { clean } = island.repairCanvases
  if (island.store.getState().applyingBackgroundRepair) return
  if (isRegionPasted(island)) {
    clean.deletePaste()
    clean.store.setState({ pendingPaste: null })
  }
  island.store.setState({ copiedRegion: null })
}
