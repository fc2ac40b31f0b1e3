import { LAYER_ASSET_MAX_BYTES, type LayerDocument } from '../../contract/layer-document'
import { readFileBase64 } from '../../renderer/api/client/read-file-base64'
import { layerIdempotencyKey } from '../../renderer/layer-host/layer-api-request'
import {
  applyLayerSourceBitmap,
  getLayerDocument,
  submitBackgroundRepair,
} from '../../renderer/layer-host/layer-documents'
import { hasNewResult, separationBusy } from '../document/document-status'
import { activeRepairCanvas, activeRepairSurface, isBusy } from '../island/gates'
import type { Island } from '../island/island'
import { showError } from '../island/notice'
import { REGION_SELECTION_OFF, REPAIR_MODE_OFF, type RepairSurface } from '../island/state'
import { applyServerDocument } from '../island/sync/apply-server-document'
import { isConflictError } from '../island/sync/conflict'
import { ensureSaved } from '../island/sync/ensure-saved'
import { saveNow } from '../island/sync/save-if-dirty'
import {
  clearUnconfirmedChanges,
  holdsOnlyOurSaves,
  resultWaitsForPainting,
  SEPARATION_MESSAGE,
} from '../island/sync/send-change'
import { storeUneditedRevision } from '../island/sync/unedited-revision'
import { holdsOurLayers } from '../island/sync/unsaved-layers'
import { markDocumentDirty } from '../island/tracking'
import { hasEditedResult } from '../separation/separation-controls'
import { loadRepairCanvas } from './repair-feature'

const APPLICATIONS = {
  source: {
    flag: 'applyingSourceBitmap',
    send: applySourceBitmap,
    conflictText: '文档已在其他窗口更新。位图未覆盖最新版本，请刷新后重试。',
  },
  clean: {
    flag: 'applyingBackgroundRepair',
    send: applyBackgroundRepair,
    conflictText: '文档已在其他窗口更新。背景修复未覆盖最新版本，请刷新后重试。',
  },
} as const

/** Whether the apply and reset buttons are enabled. */
export function canSettleBitmapEdit(island: Island): boolean {
  return island.store.getState().hasUnappliedBitmapEdit && !isBusy(island)
}

export function resetBitmapEdit(island: Island): void {
  if (!canSettleBitmapEdit(island) || !island.store.getState().repairMode) return
  activeRepairCanvas(island).reset()
}

/** Sends the active canvas to the service. Never rejects; after a failure the painting stays. */
export async function applyBitmapEdit(island: Island): Promise<void> {
  if (!canSettleBitmapEdit(island)) return
  const { store } = island
  const { flag, send, conflictText } = APPLICATIONS[activeRepairSurface(island)]
  // The flag is set before any await, or a second click would post again and get a 409.
  store.setState({ [flag]: true, noticeText: '' })
  try {
    const png = await activeRepairCanvas(island).applyRepair()
    const dataUrl = png && (await toUploadUrl(png))
    if (dataUrl && (await canSend(island))) await send(island, dataUrl)
  } catch (error) {
    if (isConflictError(error)) {
      store.setState({ saveState: 'conflict', saveErrorText: conflictText })
    } else {
      showError(island, error)
      confirmBitmap(island)
    }
  } finally {
    store.setState({ [flag]: false })
  }
}

/** Saves first, unless unsaved layers wait for the painting: the source image's is sent with them. */
async function canSend(island: Island): Promise<boolean> {
  return (
    (await ensureSaved(island)) ||
    (activeRepairSurface(island) === 'source' && resultWaitsForPainting(island))
  )
}

async function toUploadUrl(png: Blob): Promise<string> {
  // The service would accept it, but the host could never read the document again.
  if (png.size > LAYER_ASSET_MAX_BYTES) {
    throw new Error(
      `位图超过 ${LAYER_ASSET_MAX_BYTES / 1024 ** 2} MiB，无法应用。请改用尺寸较小的图片。`,
    )
  }
  return `data:image/png;base64,${await readFileBase64(png)}`
}

async function applyBackgroundRepair(island: Island, dataUrl: string): Promise<void> {
  const { repairMode, pendingPaste } = island.store.getState()
  // Before the request, because the response to an applied repair may be lost.
  island.store.setState({ isResultEdited: true })
  const { document } = await sendBitmap(
    island,
    'background-repair',
    submitBackgroundRepair,
    dataUrl,
  )
  await applyServerDocument(island, document, 'clean')
  // A region that was copied since the last paste can still be pasted.
  if (island.store.getState().copiedRegion?.png === pendingPaste) {
    island.store.setState({ copiedRegion: null })
  }
  resetRepairState(island, 'clean')
  // The user may have left the clean view by choosing an editor tool during the color check.
  if (island.store.getState().viewMode === 'clean') island.store.setState({ repairMode })
}

async function applySourceBitmap(island: Island, dataUrl: string): Promise<void> {
  const { document, application } = await sendBitmap(
    island,
    'source-application',
    applyLayerSourceBitmap,
    dataUrl,
  )
  if (application?.is_current === false) {
    // Another change has replaced the bitmap, and that change must not be mistaken for ours.
    clearUnconfirmedChanges(island)
    throw new Error('位图应用回执已过期，请刷新文档后确认最新内容。')
  }
  if (!hasEditedResult(island)) storeUneditedRevision(document)
  await applyServerDocument(island, document, 'source')
  resetRepairState(island, 'source')
  island.onNotify('位图编辑已应用到原图。', 'success')
}

/** The bitmap counts as unconfirmed until a rebuild, which can fail after the service took it. */
async function sendBitmap<Response>(
  island: Island,
  operation: string,
  post: (id: string, baseRevision: number, dataUrl: string, key: string) => Promise<Response>,
  dataUrl: string,
): Promise<Response> {
  const { id, revision } = island.store.getState().currentDocument
  const send = (baseRevision: number) => {
    const key = layerIdempotencyKey(operation)
    const request = () => post(id, baseRevision, dataUrl, key)
    const response = request()
    island.recoverBitmapResponse = () => response.catch(request)
    return response
  }
  try {
    return await send(revision)
  } catch (error) {
    if (!isConflictError(error)) throw error
    island.recoverBitmapResponse = null
    // A save of ours, such as the color check's, may have overtaken the bitmap.
    await island.runningSave
    const { document } = await getLayerDocument(id)
    if (!canStillApply(island, document)) throw error
    if (separationBusy(document)) throw new Error(SEPARATION_MESSAGE)
    return send(document.revision)
  }
}

/** Whether the painted image is unchanged, as the source image is after a separation. */
function canStillApply(island: Island, document: LayerDocument): boolean {
  const { currentDocument } = island.store.getState()
  const isSeparatedAnew =
    activeRepairSurface(island) === 'source' &&
    (separationBusy(document) || hasNewResult(currentDocument, document)) &&
    document.source_asset_id === currentDocument.source_asset_id &&
    holdsOurLayers(island, document.document)
  return isSeparatedAnew || holdsOnlyOurSaves(island, document)
}

/** Saves, to learn whether the service accepted the bitmap and to get its revision and image. */
function confirmBitmap(island: Island): void {
  if (!island.recoverBitmapResponse || island.disposed) return
  markDocumentDirty(island)
  saveNow(island)
}

function resetRepairState(island: Island, surface: RepairSurface): void {
  island.store.setState({ ...REPAIR_MODE_OFF, ...REGION_SELECTION_OFF })
  // The canvas is still dirty if the service has put the new image behind the old URL.
  if (island.repairCanvases[surface].store.getState().dirty) loadRepairCanvas(island, surface)
}
