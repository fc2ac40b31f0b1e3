import type { LayerDocument } from '../../contract/layer-document'
import { isRecord } from '../../engine/document/records/plain-data'
import {
  getLayerDocument,
  type LayerDocumentResponse,
  retryLayerSeparation,
  startLayerSeparation,
} from '../../renderer/layer-host/layer-documents'
import { hasNewResult, separationBusy } from '../document/document-status'
import type { Island } from '../island/island'
import { closeFailure, showError, showNotice } from '../island/notice'
import { prepareLayersForSeparation } from '../island/structure/source-edit-group'
import { adoptSeparation } from '../island/sync/adopt-document-record'
import { isConflictError } from '../island/sync/conflict'
import { ensureSaved } from '../island/sync/ensure-saved'
import { markDocumentDirty } from '../island/tracking'
import { pollSeparation, pollUnknownSeparation } from './poll-separation'
import { canRetrySeparation, hasEditedResult } from './separation-controls'

const FIRST_POLL_MS = 300
/** The service has no error code of its own for this case. */
const INPUTS_CHANGED_MESSAGE = '模型、提示词或原图已变化，请重新发起完整分离。'
const REPLACEMENT_QUESTION =
  '再次分离会重新识别文字并重新生成无字背景，对它们的修改都会丢失，且无法撤销。自己添加的图层会保留。确定继续吗？'

/** Retries the last separation if it can, or starts a new one. */
export async function requestSeparation(island: Island): Promise<void> {
  if (island.store.getState().hasUnappliedBitmapEdit) {
    return showNotice(island, '当前位图编辑尚未应用，请先应用或重置后再进行 AI 图层分离。')
  }
  await (canRetrySeparation(island) ? retryFailedSeparation(island) : startFullSeparation(island))
}

function startFullSeparation(island: Island): Promise<void> {
  return trackRequest(island, async () => {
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

/** Runs one request at a time, once the user accepts what it discards. Shows its failure. */
async function trackRequest(island: Island, request: () => Promise<void>): Promise<void> {
  const { store } = island
  if (store.getState().separationRequestPending) return
  store.setState({ noticeText: '', separationRequestPending: true })
  closeFailure(island, 'separation')
  try {
    if (await confirmReplacement(island)) await request()
  } catch (error) {
    showError(island, error)
  } finally {
    store.setState({ separationRequestPending: false })
  }
}

async function confirmReplacement(island: Island): Promise<boolean> {
  if (!island.screen || !hasEditedResult(island)) return true
  return (await island.screen.confirm(REPLACEMENT_QUESTION)) && !island.disposed
}

async function saveAndSend(
  island: Island,
  send: () => Promise<LayerDocumentResponse>,
): Promise<void> {
  prepareLayersForSeparation(island)
  const isSaved = island.store.getState().saveState === 'saved'
  const unknownSeparation = isSaved ? await findUnknownSeparation(island) : null
  if (!unknownSeparation && !(await ensureSaved(island))) return
  const before = island.store.getState().currentDocument
  const { document } =
    unknownSeparation ?? (await send().catch((error) => recoverLostResponse(island, before, error)))
  if (island.disposed) return
  adoptSeparation(island, document)
  island.editor.setTool('HAND')
  pollSeparation(island, FIRST_POLL_MS)
}

/**
 * Returns the document if it was separated without this window's knowledge: a start would charge for
 * that again. A start has no base revision either, so a save has to handle any other unknown change.
 */
async function findUnknownSeparation(island: Island): Promise<LayerDocumentResponse | null> {
  const before = island.store.getState().currentDocument
  const response = await getLayerDocument(before.id)
  const { document } = response
  if (separationBusy(document) || hasNewResult(before, document)) return response
  if (document.revision !== before.revision) markDocumentDirty(island)
  return null
}

/**
 * Returns the document if the separation started although its request failed; otherwise rethrows.
 * Unnoticed, that separation would make the next save a conflict.
 */
async function recoverLostResponse(
  island: Island,
  before: LayerDocument,
  error: unknown,
): Promise<LayerDocumentResponse> {
  if (isConflictError(error)) throw error
  // If this fails too, the first failure is the one to show.
  const response = await getLayerDocument(before.id).catch(() => null)
  if (!response) pollUnknownSeparation(island, before)
  const last = before.active_separation
  const current = response?.document.active_separation
  if (!current || (current.id === last?.id && current.attempt_count === last.attempt_count))
    throw error
  return response
}

function isInputsChangedError(error: unknown): boolean {
  return isRecord(error) && error.code === 'CONFLICT' && error.message === INPUTS_CHANGED_MESSAGE
}
