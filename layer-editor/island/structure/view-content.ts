/*
 * Derives from the store what each view shows: the background image, and the groups that belong to
 * one surface. Nothing here changes the graph; callers apply the answers.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import type { FillPaint } from '../../../engine/document/records/paint'
import { findLayerNode } from '../../document/adapter'
import { imageFill } from '../../document/image-fill'
import type { Island } from '../island'
import { type Surface, surfaceOf, type ViewMode } from '../state'
import { sourceEditGroupId } from './protected-nodes'

/** The background's fills in a view; undefined when its image is not in the store. */
export function backgroundFills(island: Island, view: ViewMode): FillPaint[] | undefined {
  const { currentDocument, savedBody, adapter } = island.store.getState()
  // The source view takes the document's source asset, any other view the asset of the background
  // layer in the last saved body.
  const assetId =
    view === 'source'
      ? currentDocument.source_asset_id
      : findLayerNode(savedBody, adapter.protectedNodeId)?.asset_id
  const hash = adapter.imageHashByAssetId.get(assetId ?? '')
  return hash ? [imageFill(hash, 'FILL')] : undefined
}

/** The groups of a separated document that only one of its surfaces shows. */
export function surfaceGroups(island: Island): Map<NodeId, Surface> {
  const { ai_text_group_id, user_overlay_group_id } = island.store.getState().savedBody.groups
  const groups = new Map<NodeId, Surface>([
    [ai_text_group_id, 'reconstructed'],
    [user_overlay_group_id, 'reconstructed'],
  ])
  const sourceGroupId = sourceEditGroupId(island)
  return sourceGroupId ? groups.set(sourceGroupId, 'source') : groups
}

export function groupsHiddenIn(island: Island, view: ViewMode): NodeId[] {
  // An empty array adds nothing to the flat result, so only groups of the other surface remain.
  // For the source view these are the text and overlay groups.
  return [...surfaceGroups(island)].flatMap(([id, surface]) =>
    surface === surfaceOf(view) ? [] : id,
  )
}
