import type { LayerDocumentBody } from '../../contract/layer-document'
import type { Island } from './island'
import { describeError } from './notice'
import { finishTextEdit } from './selection'
import { buildSaveBody } from './sync/build-save-body'
import { ensureSaved } from './sync/ensure-saved'

/**
 * Ends the island; call it before the editor's renderers are released. While work is unsaved it
 * returns the promise of one last save, which never rejects. Further calls do nothing.
 */
export function disposeIsland(island: Island): Promise<void> | undefined {
  if (island.disposed) return undefined
  for (const feature of island.features) feature.beforeDispose?.()
  finishTextEdit(island)
  const { saveState } = island.store.getState()
  const lastSave = saveState === 'saved' || saveState === 'conflict' ? undefined : saveOnce(island)

  island.disposed = true
  for (const feature of island.features) feature.dispose?.()
  for (const cleanup of island.cleanups) cleanup()
  clearTimeout(island.zoomSettleTimer)
  island.screen?.removeZoomHandoff()
  island.screen = null
  return lastSave
}

async function saveOnce(island: Island): Promise<void> {
  const reportFailure = (reason: string) =>
    island.onNotify(`最后的修改未能保存：${reason}`, 'error')
  let body: LayerDocumentBody
  try {
    body = buildSaveBody(island)
  } catch (error) {
    return reportFailure(describeError(error))
  }
  // A running save may return a newer body before this one is sent.
  const withCurrentRevision = () => ({
    ...body,
    revision: island.store.getState().savedBody.revision,
  })
  if (await ensureSaved(island, withCurrentRevision)) return
  // The alert line is gone with the screen.
  reportFailure(island.store.getState().saveErrorText || '文档正在更新。')
}
