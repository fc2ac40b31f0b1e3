/*
 * Finishes the user's pending input, starts a last save if one is needed, and then tears the
 * island down. The save goes on after teardown, and its promise gives the caller null on success
 * or a message, with a retry where saving is still possible.
 */
import type { LayerDocumentBody } from '../../contract/layer-document'
import type { FinalSave } from '../../contract/layer-editor'
import type { Island } from './island'
import { describeError } from './notice'
import { finishTextEdit } from './selection'
import { buildSaveBody } from './sync/build-save-body'
import { ensureSaved } from './sync/ensure-saved'
import { canSaveNow } from './sync/save-if-dirty'
import { applyPendingFontChoices } from './text/apply-font-choice'

/**
 * Ends the island; call it before the editor's renderers are released. While work is unsaved it
 * starts a final save. Further calls do nothing.
 */
export function disposeIsland(island: Island): FinalSave | undefined {
  if (island.disposed) return undefined
  // Open work has to reach the graph and the store before `saveState` is read, or the last edit
  // would be missing from the decision and from the saved body.
  for (const feature of island.features) feature.beforeDispose?.()
  applyPendingFontChoices(island)
  finishTextEdit(island)
  const { saveState } = island.store.getState()
  // In a conflict no final save is started either.
  const finalSave =
    saveState === 'saved' || saveState === 'conflict' ? undefined : startFinalSave(island)

  // Set only after the final body is built and its save has begun.
  island.disposed = true
  for (const feature of island.features) feature.dispose?.()
  for (const cleanup of island.cleanups) cleanup()
  clearTimeout(island.zoomSettleTimer)
  island.screen?.removeZoomHandoff()
  island.screen = null
  return finalSave
}

function startFinalSave(island: Island): FinalSave {
  try {
    return sendFinalBody(island, buildSaveBody(island))
  } catch (error) {
    // Building the body can throw before there is anything to send, so this failure carries no
    // retry.
    return Promise.resolve({ message: failureMessage(describeError(error)) })
  }
}

async function sendFinalBody(island: Island, body: LayerDocumentBody): FinalSave {
  const { store } = island
  if (await ensureSaved(island, () => body)) return null
  // A retry sends the same body again, so it does not read the disposed island's graph. An empty
  // error text falls back to the general reason.
  return {
    message: failureMessage(store.getState().saveErrorText || '文档正在更新。'),
    retry: canSaveNow(island) ? () => sendFinalBody(island, body) : undefined,
  }
}

function failureMessage(reason: string): string {
  return `最后的修改未能保存：${reason}`
}
