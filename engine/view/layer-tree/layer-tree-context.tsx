/*
 * Carries the layer tree's state, actions and row wiring from its root to the components below,
 * over two contexts. The tree context changes with the view, so its readers render again on each
 * such change. The other holds a store of patch counts, from which a row picks out its own item's
 * count. Both hooks throw outside the root.
 */
import { createContext, type ReactNode, useContext } from 'react'
import { useStore } from 'zustand'
import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../../editor/create-editor'
import type { LayerTreeDragAndDrop, LayerTreeDragState } from './layer-tree-drag-and-drop'
import type { LayerTreeItem } from './layer-tree-items'
import type { LayerTreeActions, LayerTreeState, LayerTreeStore } from './layer-tree-store'
import type { RowScroller } from './row-scroller'

/** What the tree shows at one moment. */
export interface LayerTreeView extends Omit<LayerTreeState, 'scrollRequest'>, LayerTreeDragState {
  /**
   * Comes from the editor's selection, not from the tree's own state.
   */
  selectedIds: ReadonlySet<NodeId>
}

export interface LayerTreeContext
  extends LayerTreeView,
    LayerTreeActions,
    Pick<RowScroller, 'setVirtualizer' | 'setRowRef'>,
    Pick<LayerTreeDragAndDrop, 'setupDrag'> {
  editor: Editor
  indentPerLevel: number
}

const TreeContext = createContext<LayerTreeContext | null>(null)
TreeContext.displayName = 'layer-tree'
// A separate context lets a memoized row subscribe to its item without subscribing to the tree.
const PatchCountsContext = createContext<LayerTreeStore['patchCounts'] | null>(null)

export function provideLayerTreeContext(
  context: LayerTreeContext,
  patchCounts: LayerTreeStore['patchCounts'],
  children: ReactNode,
): ReactNode {
  return (
    <PatchCountsContext value={patchCounts}>
      <TreeContext value={context}>{children}</TreeContext>
    </PatchCountsContext>
  )
}

export function useLayerTreeContext(): LayerTreeContext {
  return insideRoot(useContext(TreeContext), 'useLayerTreeContext')
}

/** Re-renders the calling row when its item is patched, which keeps the item's identity. */
export function useLayerTreeItem<Item extends LayerTreeItem | null | undefined>(item: Item): Item {
  const patchCounts = insideRoot(useContext(PatchCountsContext), 'useLayerTreeItem')
  // The count is selected only for its change: a patched item is still the same object, so
  // comparing props can't reveal the patch. Without an item the result stays undefined and causes
  // no render.
  useStore(patchCounts, (counts) => (item ? counts.get(item.id) : undefined))
  return item
}

function insideRoot<T>(value: T | null, hook: string): T {
  if (value === null) throw new Error(`[tessaline] ${hook}() called outside <LayerTreeRoot>`)
  return value
}
