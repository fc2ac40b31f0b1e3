import type { LayerTreeItem } from '../../../engine/view/layer-tree/layer-tree-items'
import type { Island } from '../island'
import { buildLayerRows, type LayerRow } from './build-layer-rows'
import { needsReview } from './review'

/** A text row shows its text, any other row its name. */
export function rowLabel(island: Island, { node, type, name }: LayerRow): string {
  return (node && type === 'TEXT' && island.editor.graph.getNode(node.id)?.text) || name
}

/** The rows to show: with a search or the review filter, matching texts and their ancestors. */
export function filterLayerRows(island: Island, items: readonly LayerTreeItem[]): LayerRow[] {
  const { layerSearchText, reviewOnly } = island.store.getState()
  const rows = buildLayerRows(island, items)
  const query = searchKey(layerSearchText)
  if (!query && !reviewOnly) return rows

  const shown = new Set<LayerRow>()
  let path: LayerRow[] = []
  for (const row of rows) {
    path = [...path.filter(({ level }) => level < row.level), row]
    const matches =
      row.node?.type === 'TEXT' &&
      searchKey(rowLabel(island, row)).includes(query) &&
      (!reviewOnly || needsReview(island, row.node.id))
    if (matches) for (const member of path) shown.add(member)
  }
  return [...shown]
}

function searchKey(text: string): string {
  return text.replace(/\s/g, '').toLowerCase()
}
