/*
 * Scrolls by row index when a virtualizer is set, because the target row may not be mounted then,
 * and otherwise through the element registered for the row.
 */
import type { NodeId } from '../../document/records/node-id'
import type { LayerTreeRow } from './layer-tree-items'

interface RowVirtualizer {
  scrollToIndex(index: number, options: { align: 'auto' }): void
}

/** Scrolls rows into view: through the host's virtualizer if it has one, else by their elements. */
export interface RowScroller {
  setVirtualizer(virtualizer: RowVirtualizer | null): void
  setRowRef(id: NodeId, element: HTMLElement | null): void
  scrollToRow(id: NodeId, visibleRows: readonly LayerTreeRow[]): void
}

export function createRowScroller(): RowScroller {
  const rowRefs = new Map<NodeId, HTMLElement>()
  let virtualizer: RowVirtualizer | null = null
  return {
    setVirtualizer(next) {
      virtualizer = next
    },
    setRowRef(id, element) {
      // React passes null when a row unmounts; deleting the entry avoids holding on to a detached
      // element.
      if (element) rowRefs.set(id, element)
      else rowRefs.delete(id)
    },
    scrollToRow(id, visibleRows) {
      if (!virtualizer) {
        rowRefs.get(id)?.scrollIntoView({ block: 'nearest' })
        return
      }
      const index = visibleRows.findIndex((row) => row.node.id === id)
      // A row hidden in a collapsed parent has index -1 and causes no scrolling.
      if (index >= 0) virtualizer.scrollToIndex(index, { align: 'auto' })
    },
  }
}
