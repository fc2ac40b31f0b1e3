import type { NodeId } from '../../../engine/document/records/node-id'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { surfaceOf } from '../state'
import { sourceEditGroupId } from '../structure/protected-nodes'
import { ensureSourceEditGroup } from '../structure/source-edit-group'
import { switchView } from '../workspace/switch-view'
import type { LayerRow } from './build-layer-rows'

/** Switches to the row's surface and selects its layer through the layer tree's `select`. */
export async function selectLayerRow(
  island: Island,
  row: LayerRow,
  select: (id: NodeId, additive: boolean) => void,
  additive: boolean,
): Promise<void> {
  const { store, editor } = island
  // `switchView` selects the background, which would replace the selection being added to.
  const extendsSelection = additive && store.getState().viewMode === row.surface
  if (extendsSelection) finishTextEdit(island)
  else await switchView(island, row.surface)
  // The switch may have been rejected. A row never belongs to the clean view.
  if (island.disposed || store.getState().viewMode !== row.surface) return

  if (row.kind === 'canvas') {
    editor.clearSelection()
    store.setState({ selectedCanvasRow: row.surface })
  } else {
    store.setState({ selectedCanvasRow: null })
    select(row.node?.id ?? ensureSourceEditGroup(island), extendsSelection)
  }
}

export function isRowSelected(island: Island, row: LayerRow): boolean {
  const { selectedCanvasRow, adapter, viewMode } = island.store.getState()
  if (row.kind === 'canvas') return selectedCanvasRow === row.surface
  const id = row.node?.id ?? sourceEditGroupId(island)
  // The background has a row in both sections.
  if (id === adapter.protectedNodeId && row.surface !== surfaceOf(viewMode)) return false
  return id !== null && island.editor.state.selectedIds.has(id)
}
