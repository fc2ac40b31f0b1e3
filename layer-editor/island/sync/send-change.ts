import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../../contract/layer-document'
import { getLayerDocument } from '../../../renderer/layer-host/layer-documents'
import type { Island } from '../island'
import { isConflictError, sameNodes } from './conflict'

/**
 * Sends a change that is based on the last document received. A 409 is no conflict if it comes
 * from an unconfirmed change of ours: `send` then runs again, on the service's document.
 */
export async function sendChange(
  island: Island,
  send: (baseRevision: number, baseBody: LayerDocumentBody) => Promise<LayerDocument>,
): Promise<LayerDocument> {
  const { currentDocument, savedBody } = island.store.getState()
  try {
    return await send(currentDocument.revision, savedBody)
  } catch (error) {
    const hasUnconfirmed = island.unconfirmedSaves.length > 0 || island.hasUnconfirmedBitmap
    if (!isConflictError(error) || !hasUnconfirmed) throw error
    const { document } = await getLayerDocument(currentDocument.id)
    if (!holdsOnlyOurChanges(island, document)) throw error
    return send(document.revision, document.document)
  }
}

export function clearUnconfirmedChanges(island: Island): void {
  island.unconfirmedSaves = []
  island.hasUnconfirmedBitmap = false
}

function holdsOnlyOurChanges(island: Island, { revision, document }: LayerDocument): boolean {
  const { currentDocument, savedBody } = island.store.getState()
  // Applying a bitmap changes only the background, so only the revision shows that it was ours.
  const isOurBitmap = island.hasUnconfirmedBitmap && revision === currentDocument.revision + 1
  const candidates = [...island.unconfirmedSaves, ...(isOurBitmap ? [savedBody.nodes] : [])]
  const layers = (nodes: LayerNode[]) =>
    nodes.filter(({ id }) => id !== document.background.node_id)
  return candidates.some((nodes) => sameNodes(layers(nodes), layers(document.nodes)))
}
