import type { LayerDocument, LayerDocumentBody } from '../../../contract/layer-document'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { Island } from '../island'
import { prepareLayersForSeparation } from '../structure/source-edit-group'
import { buildSaveBody } from './build-save-body'
import { sameNodes } from './conflict'

/** Whether two bodies differ at most in what a separation replaces. */
export function differsOnlyByResult(a: LayerDocumentBody, b: LayerDocumentBody): boolean {
  return sameNodes(keptNodes(a), keptNodes(b))
}

/**
 * A separation's new result with the user's layers as they are here, unless all are saved or another
 * window has changed them.
 */
export function withUnsavedLayers(island: Island, result: LayerDocument): LayerDocument {
  const { saveState, savedBody } = island.store.getState()
  if (saveState === 'saved' || !differsOnlyByResult(savedBody, result.document)) return result
  prepareLayersForSeparation(island)
  const replacedIds = idsReplacedByResult(result.document)
  const replaced = result.document.nodes.filter(({ id }) => replacedIds.has(id))
  const nodes = [...replaced, ...keptNodes(buildSaveBody(island))]
  return { ...result, document: { ...result.document, nodes } }
}

function keptNodes(body: LayerDocumentBody) {
  const replacedIds = idsReplacedByResult(body)
  return body.nodes.filter(({ id }) => !replacedIds.has(id))
}

/** The background and the layers in the recognized texts' group. */
function idsReplacedByResult({ nodes, groups, background }: LayerDocumentBody): Set<NodeId> {
  const ids = new Set([background.node_id])
  for (const { id, parent_id } of nodes) {
    if (parent_id === groups.ai_text_group_id || ids.has(parent_id ?? '')) ids.add(id)
  }
  return ids
}
