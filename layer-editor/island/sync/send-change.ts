import type { LayerDocument, LayerDocumentBody } from '../../../contract/layer-document'
import { getLayerDocument } from '../../../renderer/layer-host/layer-documents'
import { hasNewResult, separationBusy } from '../../document/document-status'
import type { Island } from '../island'
import { adoptSeparation, showResultAgain } from './adopt-document-record'
import { isConflictError, sameNodes } from './conflict'
import { canKeepEdits, holdsOurLayers, sameUserLayers } from './unsaved-layers'

export const SEPARATION_MESSAGE = '正在分离图层，结束后才能保存修改。'
const PAINTING_MESSAGE = '图层已重新分离，请先应用或重置当前位图编辑。'

/**
 * Sends a change that is based on the last document received. A 409 is no conflict if it comes
 * from an unconfirmed change of ours: `send` then runs again, on the service's document. Nor is it
 * one if it comes from a separation: the change then waits for its end.
 */
export async function sendChange(
  island: Island,
  send: (base: LayerDocument) => Promise<LayerDocument>,
): Promise<LayerDocument> {
  const { currentDocument, savedBody } = island.store.getState()
  try {
    return await send({ ...currentDocument, document: savedBody })
  } catch (error) {
    if (!isConflictError(error)) throw error
    const { document } = await getLayerDocument(currentDocument.id)
    // A closed editor can't wait.
    if (!island.disposed && hasUnknownSeparation(island, document)) {
      // The result would replace the painting.
      if (!island.store.getState().hasUnappliedBitmapEdit) adoptSeparation(island, document)
      else if (!separationBusy(document)) throw new Error(PAINTING_MESSAGE)
      throw new Error(SEPARATION_MESSAGE)
    }
    if (!island.disposed && canShowResultAgain(island, document)) {
      showResultAgain(island)
      throw new Error(SEPARATION_MESSAGE)
    }
    const isOurs = holdsOnlyOurSaves(island, document) || (await holdsOurBitmap(island, document))
    if (!isOurs) throw error
    return send(document)
  }
}

export function clearUnconfirmedChanges(island: Island): void {
  island.unconfirmedSaves = []
  island.recoverBitmapResponse = null
}

/** Whether the last save failed because a separation's result waits for the unapplied painting. */
export function resultWaitsForPainting({ store }: Island): boolean {
  return store.getState().saveErrorText === PAINTING_MESSAGE
}

/** Whether a separation, such as one whose response was lost, is all that we don't know of. */
function hasUnknownSeparation(island: Island, document: LayerDocument): boolean {
  const { currentDocument } = island.store.getState()
  return (
    (separationBusy(document) || hasNewResult(currentDocument, document)) &&
    holdsOurLayers(island, document.document)
  )
}

/**
 * Every window fits the texts of a new result and saves them. Until the result is revealed, the one
 * that comes second has no edits of them, and can take what the first has saved.
 */
function canShowResultAgain(island: Island, document: LayerDocument): boolean {
  return island.store.getState().revealPhase === 'preparing' && canKeepEdits(island, document)
}

/** Whether the document is as we received it, or as an unconfirmed save of ours has left it. */
export function holdsOnlyOurSaves(island: Island, received: LayerDocument): boolean {
  const { currentDocument, savedBody } = island.store.getState()
  // A separation that has ended without a result leaves the document as we received it.
  const known = [{ ...currentDocument, document: savedBody }, ...island.unconfirmedSaves]
  return known.some(
    ({ source_asset_id, document }) =>
      source_asset_id === received.source_asset_id && sameUserLayers(document, received.document),
  )
}

/**
 * Whether only our unconfirmed bitmap has changed the document. Another window's bitmap would look
 * the same, so a request whose response was lost is repeated with its idempotency key. The service
 * returns the first response, or a 409 if that request never arrived: its base revision is outdated.
 */
async function holdsOurBitmap(
  island: Island,
  { revision, document }: LayerDocument,
): Promise<boolean> {
  const { currentDocument, savedBody } = island.store.getState()
  const layers = ({ nodes, background }: LayerDocumentBody) =>
    nodes.filter(({ id }) => id !== background.node_id)
  const isBitmap =
    revision === currentDocument.revision + 1 && sameNodes(layers(savedBody), layers(document))
  if (!island.recoverBitmapResponse || !isBitmap) return false
  try {
    await island.recoverBitmapResponse()
    return true
  } catch (error) {
    if (isConflictError(error)) return false
    throw error
  }
}
