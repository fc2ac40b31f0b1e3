import type { LayerDocument, LayerDocumentBody, LayerNode } from '../../../contract/layer-document'
import type { NodeId } from '../../../engine/document/records/node-id'
import { SOURCE_EDIT_GROUP_ROLE } from '../../document/adapter'
import type { Island } from '../island'
import { prepareLayersForSeparation } from '../structure/source-edit-group'
import { buildSaveBody } from './build-save-body'
import { sameNodes } from './conflict'

/** Whether the layers that a separation keeps are as we last received them or may have saved them. */
export function holdsOurLayers(island: Island, body: LayerDocumentBody): boolean {
  const { savedBody } = island.store.getState()
  return [{ document: savedBody }, ...island.unconfirmedSaves].some(({ document }) =>
    keepsSameLayers(document, body),
  )
}

/** Whether a separation's result can replace the graph without discarding the user's layers. */
export function canKeepEdits(island: Island, result: LayerDocument): boolean {
  const { saveState, savedBody } = island.store.getState()
  return (
    saveState === 'saved' ||
    holdsOurLayers(island, result.document) ||
    keepsSameLayers(savedBody, buildSaveBody(island))
  )
}

/**
 * A separation's new result with the user's layers as they are here, unless all are saved or another
 * window has changed them.
 */
export function withUnsavedLayers(island: Island, result: LayerDocument): LayerDocument {
  const { saveState } = island.store.getState()
  if (saveState === 'saved' || !holdsOurLayers(island, result.document)) return result
  prepareLayersForSeparation(island)
  const replacedIds = idsReplacedByResult(result.document)
  const replaced = result.document.nodes.filter(({ id }) => replacedIds.has(id))
  const nodes = [...replaced, ...keptNodes(buildSaveBody(island))]
  return { ...result, document: { ...result.document, nodes } }
}

function keepsSameLayers(a: LayerDocumentBody, b: LayerDocumentBody): boolean {
  return sameUserLayers({ ...a, nodes: keptNodes(a) }, { ...b, nodes: keptNodes(b) })
}

/**
 * Compares without the source edit group. A window adds it when it starts a separation, and before
 * the first one it also moves the user's layers there, behind those that it holds already.
 */
export function sameUserLayers(a: LayerDocumentBody, b: LayerDocumentBody): boolean {
  return sameNodes(withoutSourceGroup(a), withoutSourceGroup(b))
}

function withoutSourceGroup({ nodes, groups }: LayerDocumentBody): LayerNode[] {
  const parent_id = groups.user_overlay_group_id
  const sourceGroup = nodes.find(({ role }) => role === SOURCE_EDIT_GROUP_ROLE)
  const overlayIds = new Set<NodeId>()
  for (const node of nodes) {
    if (node.parent_id === parent_id || overlayIds.has(node.parent_id ?? '')) {
      overlayIds.add(node.id)
    }
  }
  // The user can hide and lock the group.
  const isAsAdded = sourceGroup?.visible && !sourceGroup.locked
  const others = nodes.filter(
    (node) => !(node === sourceGroup && isAsAdded) && !overlayIds.has(node.id),
  )
  return [
    ...others.map((node) =>
      sourceGroup && node.parent_id === sourceGroup.id ? { ...node, parent_id } : node,
    ),
    ...nodes.filter(({ id }) => overlayIds.has(id)),
  ]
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
