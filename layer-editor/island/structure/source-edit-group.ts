import type { NodeId } from '../../../engine/document/records/node-id'
import { findLayerNode, SOURCE_EDIT_GROUP_ROLE } from '../../document/adapter'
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

/** Keeps the layers made before the first separation on the source image. True if any moved. */
export function moveOverlaysToSourceGroup(island: Island): boolean {
  const { graph } = island.editor
  const overlays = graph.getChildren(island.store.getState().savedBody.groups.user_overlay_group_id)
  if (sourceEditGroupId(island) !== null || overlays.length === 0) return false
  const groupId = ensureSourceEditGroup(island)
  withoutTracking(island, () => {
    for (const { id } of overlays) graph.reparentNode(id, groupId)
  })
  markDocumentDirty(island)
  return true
}

/**
 * Makes the next save include the source edit group. Otherwise a repeated separation's result looks
 * like a first one, and `adoptPreSeparationOverlays` would move the rebuilt image's layers.
 */
export function persistSourceEditGroup(island: Island): void {
  const id = ensureSourceEditGroup(island)
  if (!findLayerNode(island.store.getState().savedBody, id)) markDocumentDirty(island)
}

/** Moves the overlays of a document that nobody has saved since its first separation. */
export function adoptPreSeparationOverlays(island: Island): boolean {
  const { revision, active_separation, stable_separation_id } =
    island.store.getState().currentDocument
  const isFreshResult =
    isSeparated(island) &&
    active_separation?.id === stable_separation_id &&
    active_separation.input_document_revision === revision - 1
  return isFreshResult && moveOverlaysToSourceGroup(island)
}
