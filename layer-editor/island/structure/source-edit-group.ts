import { descendantsOf } from '../../../engine/document/graph/traversal'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { findLayerNode, SOURCE_EDIT_GROUP_ROLE } from '../../document/adapter'
import { isUnsavedResult } from '../../document/document-status'
import { isSeparated } from '../gates'
import type { Island } from '../island'
import { markDocumentDirty, withoutTracking } from '../tracking'
import { sourceEditGroupId, updateProtectedNodeIds } from './protected-nodes'

const SOURCE_EDIT_GROUP_ID = 'group-source-edits'

/** The group of the layers on the source image. A new one is saved with the next edit. */
export function ensureSourceEditGroup(island: Island): NodeId {
  const { graph } = island.editor
  const existingId = sourceEditGroupId(island)
  if (existingId && graph.getNode(existingId)) return existingId

  const { adapter, currentDocument } = island.store.getState()
  const id = SOURCE_EDIT_GROUP_ID
  const { width, height } = currentDocument.canvas
  const fields = {
    name: '原图编辑层',
    x: 0,
    y: 0,
    width,
    height,
    rotation: 0,
    opacity: 1,
    visible: true,
    locked: false,
  }
  adapter.metadataByNodeId.set(id, { id, type: 'group', role: SOURCE_EDIT_GROUP_ROLE, ...fields })
  updateProtectedNodeIds(island)
  withoutTracking(island, () =>
    graph.createNodeWithId(id, 'FRAME', adapter.frameId, { ...fields, fills: [] }),
  )
  return id
}

export function newLayerParentId(island: Island): NodeId {
  const { viewMode, savedBody } = island.store.getState()
  const isOnSource =
    viewMode === 'source' && (isSeparated(island) || sourceEditGroupId(island) !== null)
  return isOnSource ? ensureSourceEditGroup(island) : savedBody.groups.user_overlay_group_id
}

/** Moves the user's layers into the groups in which a separation's result leaves them. */
export function prepareLayersForSeparation(island: Island): void {
  if (isSeparated(island)) {
    moveOwnTextsToOverlayGroup(island)
    persistSourceEditGroup(island)
  } else {
    moveOverlaysToSourceGroup(island)
  }
}

/** Keeps the layers made before the first separation on the source image. True if any moved. */
function moveOverlaysToSourceGroup(island: Island): boolean {
  const overlays = island.editor.graph.getChildren(
    island.store.getState().savedBody.groups.user_overlay_group_id,
  )
  if (overlays.length === 0) return false
  moveLayers(island, overlays, ensureSourceEditGroup(island))
  return true
}

/**
 * Moves texts that no separation has found into the user's group. In the recognized texts' group,
 * where copies were once saved, the next result would replace them.
 */
function moveOwnTextsToOverlayGroup(island: Island): void {
  const { savedBody, adapter } = island.store.getState()
  const { ai_text_group_id, user_overlay_group_id } = savedBody.groups
  const ownTexts = descendantsOf(adapter.graph, ai_text_group_id).filter(
    ({ id, type }) => type === 'TEXT' && !adapter.metadataByNodeId.get(id)?.recognition,
  )
  if (ownTexts.length > 0) moveLayers(island, ownTexts, user_overlay_group_id)
}

function moveLayers(island: Island, layers: readonly SceneNode[], groupId: NodeId): void {
  withoutTracking(island, () => {
    for (const { id } of layers) island.editor.graph.reparentNode(id, groupId)
  })
  markDocumentDirty(island)
}

/**
 * Makes the next save include the source edit group. Otherwise a repeated separation's result looks
 * like a first one, and `adoptPreSeparationOverlays` would move the rebuilt image's layers.
 */
function persistSourceEditGroup(island: Island): void {
  const id = ensureSourceEditGroup(island)
  if (!findLayerNode(island.store.getState().savedBody, id)) markDocumentDirty(island)
}

/** Moves the overlays of a document that nobody has saved since its first separation. */
export function adoptPreSeparationOverlays(island: Island): boolean {
  return (
    isUnsavedResult(island.store.getState().currentDocument) &&
    sourceEditGroupId(island) === null &&
    moveOverlaysToSourceGroup(island)
  )
}
