import type { NodeId } from '../../document/records/node-id'
import { pickKeys } from '../../document/records/plain-data'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'

/** The node fields that an item mirrors. Changing one patches the item without a rebuild. */
export const PATCHABLE_NODE_KEYS = ['name', 'type', 'layoutMode', 'visible', 'locked'] as const

export interface LayerTreeItem extends Pick<SceneNode, (typeof PATCHABLE_NODE_KEYS)[number]> {
  id: NodeId
  /** Present when the node has children, even if none of them is shown. */
  children?: LayerTreeItem[]
}

export interface LayerTreeRow {
  node: LayerTreeItem
  /** 1 for the page's direct children. */
  level: number
  hasChildren: boolean
}

export function layerTreeItemOf(node: SceneNode): LayerTreeItem {
  return { id: node.id, ...pickKeys(node, PATCHABLE_NODE_KEYS) }
}

/** The page's nodes in child order, without internal-only subtrees. */
export function buildLayerTreeItems(
  graph: NodeLookup,
  pageId: NodeId,
): { items: LayerTreeItem[]; byId: Map<NodeId, LayerTreeItem> } {
  const byId = new Map<NodeId, LayerTreeItem>()

  function itemsOf(ids: readonly NodeId[]): LayerTreeItem[] {
    return ids.flatMap((id) => {
      const node = graph.getNode(id)
      if (!node || node.internalOnly) return []
      const item = layerTreeItemOf(node)
      byId.set(id, item)
      if (node.childIds.length > 0) item.children = itemsOf(node.childIds)
      return item
    })
  }

  return { items: itemsOf(graph.getNode(pageId)?.childIds ?? []), byId }
}

export function flattenVisibleLayerRows(
  items: readonly LayerTreeItem[],
  expanded: ReadonlySet<NodeId>,
  level = 1,
): LayerTreeRow[] {
  return items.flatMap((node) => {
    const children = node.children ?? []
    const row = { node, level, hasChildren: children.length > 0 }
    return expanded.has(node.id)
      ? [row, ...flattenVisibleLayerRows(children, expanded, level + 1)]
      : row
  })
}

/** Copies the node's fields into the item and returns whether any of them differed. */
export function patchLayerTreeItem(item: LayerTreeItem, node: SceneNode): boolean {
  if (PATCHABLE_NODE_KEYS.every((key) => item[key] === node[key])) return false
  Object.assign(item, pickKeys(node, PATCHABLE_NODE_KEYS))
  return true
}
