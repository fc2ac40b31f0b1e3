import type { NodeId } from '../../../engine/document/records/node-id'
import { SOURCE_EDIT_GROUP_ROLE } from '../../document/adapter'
import type { Island } from '../island'

export function sourceEditGroupId(island: Island): NodeId | null {
  const { savedBody, adapter } = island.store.getState()
  const records = [...savedBody.nodes, ...adapter.metadataByNodeId.values()]
  return records.find(({ role }) => role === SOURCE_EDIT_GROUP_ROLE)?.id ?? null
}

/**
 * Fills the editor's `protectedNodeIds` with the structure that the service relies on: the canvas
 * frame, the background (`protectedNodeId`) and the document's own groups. The canvas input and the
 * layer tree read the set.
 */
export function updateProtectedNodeIds(island: Island): void {
  const { adapter, savedBody } = island.store.getState()
  const { ai_text_group_id, user_overlay_group_id } = savedBody.groups
  const ids = new Set([
    adapter.frameId,
    adapter.protectedNodeId,
    ai_text_group_id,
    user_overlay_group_id,
  ])
  const sourceGroupId = sourceEditGroupId(island)
  island.editor.state.protectedNodeIds = sourceGroupId ? ids.add(sourceGroupId) : ids
}

/** Whether the node belongs to the structure that the service relies on. */
export function isProtected(island: Island, id: NodeId): boolean {
  return island.editor.state.protectedNodeIds.has(id)
}

/**
 * The canvas frame and the background: the `protectedNodeIds` whose visibility and lock can't be
 * toggled either. The protected groups can be hidden and locked.
 */
export function fixedNodeIds(island: Island): NodeId[] {
  const { frameId, protectedNodeId } = island.store.getState().adapter
  return [frameId, protectedNodeId]
}

export function selectionHasProtected(island: Island): boolean {
  return [...island.editor.state.selectedIds].some((id) => isProtected(island, id))
}
