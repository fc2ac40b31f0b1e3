/*
 * Builds the layer tree's store, drag and drop and row scroller for the current editor, and joins
 * their state with the selection into one view. That view goes both to the `children` function
 * and, with the actions, into the context for the rows. The three objects live as long as the
 * editor stays the same, and effects connect the store, the drop monitor and scrolling to them.
 */
import {
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react'
import { useStore } from 'zustand'
import type { NodeId } from '../../document/records/node-id'
import type { Editor } from '../../editor/create-editor'
import { useEditor } from '../editor-context'
import {
  type LayerTreeContext,
  type LayerTreeView,
  provideLayerTreeContext,
} from './layer-tree-context'
import { createLayerTreeDragAndDrop } from './layer-tree-drag-and-drop'
import type { LayerTreeRow } from './layer-tree-items'
import { createLayerTreeStore, type LayerTreeListeners } from './layer-tree-store'
import { createRowScroller } from './row-scroller'

const DEFAULT_INDENT_PER_LEVEL = 16

export interface LayerTreeSlot extends LayerTreeView {
  /** The same rows as `visibleRows`. */
  flattenItems: LayerTreeRow[]
  actions: Pick<LayerTreeContext, 'select' | 'toggleExpand' | 'setFocused' | 'setVirtualizer'>
}

interface LayerTreeRootProps extends LayerTreeListeners {
  /** The indent in pixels. */
  indentPerLevel?: number
  children(slot: LayerTreeSlot): ReactNode
}

/** The current page's nodes as rows. It draws nothing itself: `children` renders them. */
export function LayerTreeRoot({
  indentPerLevel = DEFAULT_INDENT_PER_LEVEL,
  children,
  ...listeners
}: LayerTreeRootProps) {
  const editor = useEditor()
  // The long-lived objects below read props through this ref, so a new indent or inline listener
  // takes effect without rebuilding them and losing the tree's state.
  const latest = useRef({ indentPerLevel, listeners })
  useLayoutEffect(() => {
    latest.current = { indentPerLevel, listeners }
  })

  const { tree, dragAndDrop, scroller } = useMemo(() => {
    const tree = createLayerTreeStore(editor, () => latest.current.listeners)
    const dragAndDrop = createLayerTreeDragAndDrop(
      editor,
      tree,
      () => latest.current.indentPerLevel,
    )
    return { tree, dragAndDrop, scroller: createRowScroller() }
  }, [editor])
  // As a layout effect this runs before the browser paints and before the passive effects below.
  // What `connect` returns serves as the cleanup.
  useLayoutEffect(() => tree.connect(), [tree])
  useEffect(() => dragAndDrop.monitor(), [dragAndDrop])

  // The scroll request is kept out of the view: it is a one-time command for the effect below, not
  // something to show.
  const { scrollRequest, ...treeState } = useStore(tree.state)
  useEffect(() => {
    // The rows are read from the store when the effect runs. As a dependency, they would repeat an
    // old scroll whenever a row appeared or went away.
    if (scrollRequest) scroller.scrollToRow(scrollRequest.id, tree.state.getState().visibleRows)
  }, [scrollRequest, scroller, tree])

  const dragState = useStore(dragAndDrop.state)
  const selectedIds = useSelectedIds(editor)
  const view: LayerTreeView = { ...treeState, ...dragState, selectedIds }
  const { setVirtualizer, setRowRef } = scroller
  const { setupDrag } = dragAndDrop
  const actions = useMemo(() => ({ ...tree.actions, setVirtualizer }), [tree, setVirtualizer])

  return provideLayerTreeContext(
    { ...view, ...actions, editor, indentPerLevel, setRowRef, setupDrag },
    tree.patchCounts,
    children({ ...view, flattenItems: view.visibleRows, actions }),
  )
}

function useSelectedIds(editor: Editor): ReadonlySet<NodeId> {
  const subscribe = useCallback(
    (onChange: () => void) => editor.onEditorEvent('selection:changed', onChange),
    [editor],
  )
  // React compares snapshots by identity, so a selection change shows up only if `selectedIds` is
  // a new set; one altered in place would go unnoticed.
  return useSyncExternalStore(subscribe, () => editor.state.selectedIds)
}
