import type { NodeId } from '../../../engine/document/records/node-id'
import { editingLocked } from '../gates'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { applyViewVisibility } from '../structure/apply-view-visibility'
import { fixedNodeIds } from '../structure/protected-nodes'
import { rememberVisibility, visibilityOf } from '../structure/visibility'
import { markDocumentDirty, withoutTracking } from '../tracking'
import { isSurfaceVisible, toggleSurfaceVisibility } from '../workspace/toggle-panel'
import type { LayerRow } from './build-layer-rows'

// None of these toggles records an undo entry.

export function toggleLayerVisibility(island: Island, id: NodeId): void {
  if (!canToggle(island, id)) return
  const visible = !visibilityOf(island, id)
  withoutTracking(island, () => island.editor.graph.updateNode(id, { visible }))
  rememberVisibility(island, id)
  applyViewVisibility(island)
  // Otherwise typing would go on changing the hidden text.
  const { state, graph } = island.editor
  if (!visible && state.editingTextId && graph.isDescendant(state.editingTextId, id)) {
    finishTextEdit(island)
  }
  markDocumentDirty(island, id)
}

export function toggleLayerLock(island: Island, id: NodeId): void {
  if (!canToggle(island, id)) return
  // Otherwise typing would go on changing the locked text.
  if (id === island.editor.state.editingTextId) finishTextEdit(island)
  island.editor.toggleNodeLock(id)
  // Tracking ignores changes to a source edit group that was never saved.
  markDocumentDirty(island, id)
}

export async function toggleRowVisibility(island: Island, row: LayerRow): Promise<void> {
  if (isPanelRow(island, row)) await toggleSurfaceVisibility(island, row.surface)
  else if (row.node) toggleLayerVisibility(island, row.node.id)
}

export function isRowVisible(island: Island, row: LayerRow): boolean {
  if (isPanelRow(island, row)) return isSurfaceVisible(island, row.surface)
  return !row.node || visibilityOf(island, row.node.id)
}

/** Whether the row's eye button toggles its whole panel instead of a layer. */
export function isPanelRow(island: Island, { kind, surface, node }: LayerRow): boolean {
  const backgroundId = island.store.getState().adapter.protectedNodeId
  return kind === 'canvas' || (surface === 'source' && node?.id === backgroundId)
}

function canToggle(island: Island, id: NodeId): boolean {
  return !editingLocked(island) && !fixedNodeIds(island).includes(id)
}
