import type { Island } from '../island/island'
import { showError, showNotice } from '../island/notice'

/** Whether the paste prompt is shown and the paste shortcut applies. */
export function hasRegionToPaste(island: Island): boolean {
  const { copiedRegion, viewMode } = island.store.getState()
  return copiedRegion !== null && viewMode === 'clean'
}

/** Pastes into the clean background, at the place it was copied from. Never rejects. */
export async function pasteCopiedRegion(island: Island): Promise<void> {
  const { store } = island
  const { copiedRegion, viewMode, pastePending, pastingRegion } = store.getState()
  if (!copiedRegion || viewMode !== 'clean' || pastePending || pastingRegion) return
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
export function closePastePrompt({ store, repairCanvases: { clean } }: Island): void {
  const { pastePending, applyingBackgroundRepair } = store.getState()
  if (applyingBackgroundRepair) return
  if (pastePending) clean.deletePaste()
  store.setState({ copiedRegion: null })
  clean.store.setState({ pastePending: false })
}
