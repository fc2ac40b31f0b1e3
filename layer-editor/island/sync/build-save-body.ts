/*
 * Serializes the editor's graph for a save, and refuses when a protected node of the last saved
 * body is missing from it.
 */
import type { LayerDocumentBody } from '../../../contract/layer-document'
import {
  BROKEN_CANVAS_MESSAGE,
  serializeLayerDocument,
} from '../../document/serialize-layer-document'
import type { Island } from '../island'
import { isProtected } from '../structure/protected-nodes'

/** The graph as a body, with the visibility that the user chose. */
export function buildSaveBody(island: Island): LayerDocumentBody {
  const { savedBody, adapter, rememberedVisibility } = island.store.getState()
  const body = serializeLayerDocument(island.editor.graph, savedBody, adapter)
  const writtenIds = new Set(body.nodes.map(({ id }) => id))
  if (savedBody.nodes.some(({ id }) => isProtected(island, id) && !writtenIds.has(id))) {
    throw new Error(BROKEN_CANVAS_MESSAGE)
  }
  // A view hides nodes through the same flag, so a remembered choice wins over it.
  for (const node of body.nodes) node.visible = rememberedVisibility.get(node.id) ?? node.visible
  return body
}
