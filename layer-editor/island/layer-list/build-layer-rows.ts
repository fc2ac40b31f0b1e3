/*
 * Flattens the layer tree into rows in which `level` alone carries the nesting, so a row's parent
 * is the nearest earlier row with a lower level. Groups are looked up by id below the frame, and
 * each one found is expanded with its descendants. Node and canvas rows are built anew on each
 * call, so `key`, not object identity, links the rows of two calls.
 */
import type { NodeId } from '../../../engine/document/records/node-id'
import type { SceneNodeType } from '../../../engine/document/records/scene-node'
import type { LayerTreeItem } from '../../../engine/view/layer-tree/layer-tree-items'
import { isSeparated } from '../gates'
import type { Island } from '../island'
import type { Surface } from '../state'
import { sourceEditGroupId } from '../structure/protected-nodes'

export interface LayerRow {
  /**
   * Starts with the surface because the background has a row in both sections under the same node
   * id.
   */
  key: string
  /** The nesting depth; 0 for canvas rows. */
  level: number
  surface: Surface
  name: string
  type: SceneNodeType
  /** Null unless `kind` is "node". */
  node: LayerTreeItem | null
  /** "source_group" stands in for a source edit group that does not exist yet. */
  kind: 'node' | 'canvas' | 'source_group'
}

const SOURCE_LAYERS_NAME = '原图用户图层'

const VIRTUAL_SOURCE_GROUP_ROW: LayerRow = {
  key: 'source:virtual-user-group',
  level: 1,
  surface: 'source',
  name: SOURCE_LAYERS_NAME,
  type: 'FRAME',
  node: null,
  kind: 'source_group',
}

/** The list's rows, one section for each surface. */
export function buildLayerRows(island: Island, items: readonly LayerTreeItem[]): LayerRow[] {
  const { adapter, savedBody } = island.store.getState()
  const { ai_text_group_id, user_overlay_group_id } = savedBody.groups
  // Without the frame among the top-level items, the items themselves are searched.
  const layers = items.find(({ id }) => id === adapter.frameId)?.children ?? items
  const rowsOf = (id: NodeId | null, surface: Surface, name?: string) => {
    const item = findItem(layers, id)
    // A null id or a group that is not in the tree gives no rows, so callers need not check ids
    // first.
    return item ? subtreeRows(item, surface, 1, name) : []
  }
  const sourceGroupRows = rowsOf(sourceEditGroupId(island), 'source', SOURCE_LAYERS_NAME)

  if (!isSeparated(island)) {
    return [
      canvasRow('source'),
      ...rowsOf(adapter.protectedNodeId, 'source', '原始图片'),
      ...rowsOf(ai_text_group_id, 'source'),
      ...rowsOf(user_overlay_group_id, 'source', SOURCE_LAYERS_NAME),
      ...sourceGroupRows,
    ]
  }
  // A missing source edit group still gets a row here; selecting that row creates the group.
  return [
    canvasRow('source'),
    ...rowsOf(adapter.protectedNodeId, 'source', '原图'),
    ...(sourceGroupRows.length > 0 ? sourceGroupRows : [VIRTUAL_SOURCE_GROUP_ROW]),
    canvasRow('reconstructed'),
    ...rowsOf(adapter.protectedNodeId, 'reconstructed', '无字背景'),
    ...rowsOf(ai_text_group_id, 'reconstructed'),
    ...rowsOf(user_overlay_group_id, 'reconstructed'),
  ]
}

function canvasRow(surface: Surface): LayerRow {
  const name = surface === 'source' ? '原图画布' : '图文编辑画布'
  return {
    key: `canvas:${surface}`,
    level: 0,
    surface,
    name,
    type: 'FRAME',
    node: null,
    kind: 'canvas',
  }
}

function subtreeRows(
  node: LayerTreeItem,
  surface: Surface,
  level: number,
  name = node.name,
): LayerRow[] {
  // A parent comes before its descendants, which the filter needs to collect ancestors. `name` is
  // not passed on, so children show their own names.
  return [
    { key: `${surface}:${node.id}`, level, surface, name, type: node.type, node, kind: 'node' },
    ...(node.children ?? []).flatMap((child) => subtreeRows(child, surface, level + 1)),
  ]
}

function findItem(items: readonly LayerTreeItem[], id: NodeId | null): LayerTreeItem | undefined {
  for (const item of items) {
    const found = item.id === id ? item : findItem(item.children ?? [], id)
    if (found) return found
  }
  return undefined
}
