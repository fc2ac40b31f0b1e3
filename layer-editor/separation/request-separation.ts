import { isRecord } from '../../engine/document/records/plain-data'
import {
  type LayerDocumentResponse,
  retryLayerSeparation,
  startLayerSeparation,
} from '../../renderer/layer-host/layer-documents'
import { isSeparated } from '../island/gates'
import type { Island } from '../island/island'
import { showError, showNotice } from '../island/notice'
import { moveOverlaysToSourceGroup } from '../island/structure/source-edit-group'
import { adoptDocumentRecord } from '../island/sync/adopt-document-record'
import { ensureSaved } from '../island/sync/ensure-saved'
import { pollSeparation } from './poll-separation'
import { canRetrySeparation } from './separation-controls'

const FIRST_POLL_MS = 300
/** The service has no error code of its own for this case. */
const INPUTS_CHANGED_MESSAGE = '模型、提示词或原图已变化，请重新发起完整分离。'

/** The separation button: retries the last separation if it can, or starts a new one. */
export async function requestSeparation(island: Island): Promise<void> {
  if (island.store.getState().hasUnappliedBitmapEdit) {
    return showNotice(island, '当前位图编辑尚未应用，请先应用或重置后再进行 AI 图层分离。')
  }
  await (canRetrySeparation(island) ? retryFailedSeparation(island) : startFullSeparation(island))
}

function startFullSeparation(island: Island): Promise<void> {
  return trackRequest(island, async () => {
    if (!isSeparated(island)) moveOverlaysToSourceGroup(island)
    const { id } = island.store.getState().currentDocument
    await saveAndSend(island, () => startLayerSeparation(id))
  })
}

function retryFailedSeparation(island: Island): Promise<void> {
  return trackRequest(island, async () => {
    const separation = island.store.getState().currentDocument.active_separation
    if (!separation) return
    try {
      await saveAndSend(island, () => retryLayerSeparation(separation.id))
    } catch (error) {
      if (isInputsChangedError(error)) island.store.setState({ refusedRetryId: separation.id })
      throw error
    }
  })
}

/** Runs one request at a time and shows its failure. */
async function trackRequest(island: Island, request: () => Promise<void>): Promise<void> {
  const { store } = island
  if (store.getState().separationRequestPending) return
  store.setState({ noticeText: '', separationRequestPending: true })
  try {
    await request()
  } catch (error) {
    showError(island, error)
  } finally {
    store.setState({ separationRequestPending: false })
  }
}

async function saveAndSend(
  island: Island,
  send: () => Promise<LayerDocumentResponse>,
): Promise<void> {
  if (!(await ensureSaved(island))) return
  const { document } = await send()
  if (island.disposed) return
  adoptDocumentRecord(island, document)
  island.editor.setTool('HAND')
  pollSeparation(island, FIRST_POLL_MS)
}

function isInputsChangedError(error: unknown): boolean {
  return isRecord(error) && error.code === 'CONFLICT' && error.message === INPUTS_CHANGED_MESSAGE
}
