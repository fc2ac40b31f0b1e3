import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../../contract/layer-document'
import { getLayerDocument } from '../../../renderer/layer-host/layer-documents'
import { hasNewResult, separationBusy } from '../../document/document-status'
import type { Island } from '../island'
import { adoptSeparation, showResultAgain } from './adopt-document-record'
import { isConflictError, sameNodes } from './conflict'
import { canKeepEdits, holdsOurLayers, sameUserLayers } from './unsaved-layers'

const SEPARATION_MESSAGE = '正在分离图层，结束后才能保存修改。'

/**
 * Sends a change that is based on the last document received. A 409 is no conflict if it comes
 * from an unconfirmed change of ours: `send` then runs again, on the service's document. Nor is it
 * one if it comes from a separation: the change then waits for its end.
 */
export async function sendChange(
  island: Island,
  send: (baseRevision: number, baseBody: LayerDocumentBody) => Promise<LayerDocument>,
): Promise<LayerDocument> {
  const { currentDocument, savedBody } = island.store.getState()
  try {
    return await send(currentDocument.revision, savedBody)
  } catch (error) {
    if (!isConflictError(error)) throw error
    const { document } = await getLayerDocument(currentDocument.id)
    // A closed editor can't wait.
    if (!island.disposed && hasUnknownSeparation(island, document)) {
      adoptSeparation(island, document)
      throw new Error(SEPARATION_MESSAGE)
    }
    if (!island.disposed && canShowResultAgain(island, document)) {
      showResultAgain(island)
      throw new Error(SEPARATION_MESSAGE)
    }
    if (!holdsOnlyOurChanges(island, document)) throw error
    return send(document.revision, document.document)
  }
}

export function clearUnconfirmedChanges(island: Island): void {
  island.unconfirmedSaves = []
  island.hasUnconfirmedBitmap = false
}

/** Whether a separation, such as one whose response was lost, is all that we don't know of. */
function hasUnknownSeparation(island: Island, document: LayerDocument): boolean {
  const { currentDocument, hasUnappliedBitmapEdit } = island.store.getState()
  return (
    (separationBusy(document) || hasNewResult(currentDocument, document)) &&
    // The result would replace the painting.
    !hasUnappliedBitmapEdit &&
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

function holdsOnlyOurChanges(island: Island, received: LayerDocument): boolean {
  const { revision, document } = received
  const { currentDocument, savedBody } = island.store.getState()
  // A separation that has ended without a result leaves the layers and images as they were.
  if (
    received.source_asset_id === currentDocument.source_asset_id &&
    sameUserLayers(document, savedBody)
  )
    return true
  const unconfirmed = [...island.unconfirmedSaves]
  if (island.hasUnconfirmedBitmap) {
    unconfirmed.push({ baseRevision: currentDocument.revision, nodes: savedBody.nodes })
  }
  const layers = (nodes: LayerNode[]) =>
    nodes.filter(({ id }) => id !== document.background.node_id)
  return unconfirmed.some(
    ({ baseRevision, nodes }) =>
      // Another window's bitmap may leave the layers as they are, but it adds a revision.
      revision === baseRevision + 1 && sameNodes(layers(nodes), layers(document.nodes)),
  )
}
