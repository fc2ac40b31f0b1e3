/*
 * Keeps the list of visible layer rows in step with the editor's document and selection, and
 * carries row clicks back to the editor. Structural events rebuild the whole tree, while a change
 * to a node's own fields patches its item in place and only raises a count. Selection travels both
 * ways: a row action hands new ids to the editor, and the selection event that comes back opens
 * their ancestors. The tree is built once on creation, but follows the editor only after
 * `connect()`.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { NodeId } from '../../document/records/node-id'
import type { NodeChanges } from '../../document/records/scene-node'
import type { Editor } from '../../editor/create-editor'
import {
  buildLayerTreeItems,
  flattenVisibleLayerRows,
  type LayerTreeItem,
  type LayerTreeRow,
  PATCHABLE_NODE_KEYS,
  patchLayerTreeItem,
} from './layer-tree-items'
import {
  ancestorsOnPage,
  computeTreeSelection,
  syncCanvasScope,
  type TreeSelectOptions,
} from './tree-selection'

/** Each listener is called before the tree acts. */
export interface LayerTreeListeners {
  onSelect?(id: NodeId, additive: boolean): void
  onToggleExpand?(id: NodeId): void
  onToggleVisibility?(id: NodeId): void
  onToggleLock?(id: NodeId): void
  onRename?(id: NodeId, name: string): void
}

export interface LayerTreeState {
  /**
   * Patches mutate these items, so a subscriber to the array isn't told of a new name; it has to
   * watch `patchCounts`.
   */
  items: LayerTreeItem[]
  expanded: readonly NodeId[]
  /**
   * Derived from `items` and `expanded`: code that sets either must recompute the rows in the same
   * update.
   */
  visibleRows: LayerTreeRow[]
  /** Incremented by every rebuild, but not by a patched item. */
  treeVersion: number
  focused: boolean
  /** The row to bring into view after the next render: a new record for each request. */
  scrollRequest: { id: NodeId } | null
}

export interface LayerTreeActions {
  /** A boolean in place of the options means `additive`. */
  select(id: NodeId, options?: boolean | Partial<TreeSelectOptions>): void
  toggleExpand(id: NodeId): void
  setExpanded(ids: readonly NodeId[]): void
  setFocused(focused: boolean): void
  toggleVisibility(id: NodeId): void
  toggleLock(id: NodeId): void
  rename(id: NodeId, name: string): void
}

export interface LayerTreeStore {
  state: StoreApi<LayerTreeState>
  /** How often each item was patched since the last rebuild. Only rows subscribe to it. */
  patchCounts: StoreApi<ReadonlyMap<NodeId, number>>
  actions: LayerTreeActions
  /** Keeps the tree in step with the editor until the returned function is called. */
  connect(): () => void
}

export function createLayerTreeStore(
  editor: Editor,
  getListeners: () => LayerTreeListeners = () => ({}),
): LayerTreeStore {
  const state = createStore<LayerTreeState>(() => ({
    items: [],
    expanded: [],
    visibleRows: [],
    treeVersion: 0,
    focused: false,
    scrollRequest: null,
  }))
  const patchCounts = createStore<ReadonlyMap<NodeId, number>>(() => new Map())
  let nodesById = new Map<NodeId, LayerTreeItem>()
  // The scene version at the last rebuild, by which `connect()` sees whether the tree went stale
  // before it subscribed.
  let builtSceneVersion = -1
  let rebuildPending = false
  // The fixed end of a range selection. Range clicks leave it in place, so that successive ranges
  // pivot on the same row.
  let selectionAnchorId: NodeId | null = null
  // Set while a row action writes the selection, because the action moves the anchor and scrolls
  // by itself.
  let applyingSelection = false

  function rebuildTree(): void {
    // Cleared here so that a microtask still queued finds nothing to do after an earlier rebuild.
    rebuildPending = false
    builtSceneVersion = editor.state.sceneVersion
    const { items, byId } = buildLayerTreeItems(editor.graph, editor.state.currentPageId)
    nodesById = byId
    const previous = state.getState()
    const expanded = previous.expanded.filter((id) => byId.has(id))
    const visibleRows = flattenVisibleLayerRows(items, new Set(expanded))
    state.setState({ items, expanded, visibleRows, treeVersion: previous.treeVersion + 1 })
    // `true` replaces the state: zustand's default merge would turn the Map into a plain object
    // and lose its entries.
    patchCounts.setState(new Map(), true)
  }

  function flushTreeRebuild(): void {
    if (rebuildPending) rebuildTree()
  }

  function scheduleTreeRebuild(): void {
    if (rebuildPending) return
    rebuildPending = true
    queueMicrotask(flushTreeRebuild)
  }

  function patchTreeNode(id: NodeId, changes: NodeChanges): void {
    // A new parent or child list moves rows, which a patch can't express.
    if ('childIds' in changes || 'parentId' in changes) {
      rebuildTree()
      return
    }
    if (!PATCHABLE_NODE_KEYS.some((key) => key in changes)) return
    const item = nodesById.get(id)
    const node = editor.graph.getNode(id)
    // The last operand does the patching. A node without an item yet is left to the rebuild.
    if (!item || !node || !patchLayerTreeItem(item, node)) return
    // A new Map is needed, since zustand notifies nobody when the reference stays the same.
    patchCounts.setState((counts) => new Map(counts).set(id, (counts.get(id) ?? 0) + 1), true)
  }

  // Pass no duplicates: `expandSelectionAncestors` compares this list's length with the size of a
  // Set to see whether an ancestor was added.
  function setExpanded(expanded: readonly NodeId[]): void {
    const visibleRows = flattenVisibleLayerRows(state.getState().items, new Set(expanded))
    state.setState({ expanded, visibleRows })
  }

  function expandSelectionAncestors(selectedIds: readonly NodeId[]): void {
    const { expanded } = state.getState()
    const next = new Set([...expanded, ...selectedIds.flatMap((id) => ancestorsOnPage(editor, id))])
    if (next.size > expanded.length) setExpanded([...next])
  }

  function visibleRowIds(): NodeId[] {
    return state.getState().visibleRows.map((row) => row.node.id)
  }

  function scrollToNode(id: NodeId): void {
    state.setState({ scrollRequest: { id } })
  }

  function onSelectionChanged(selectedIds: readonly NodeId[]): void {
    // A node that was just created and selected has no row to reveal yet.
    if (selectedIds.some((id) => !nodesById.has(id))) flushTreeRebuild()
    expandSelectionAncestors(selectedIds)
    if (applyingSelection) return
    // Read after the expansion, so that rows it has just revealed count. If no selected node has a
    // row, the anchor is cleared and nothing scrolls.
    const rowIds = new Set(visibleRowIds())
    selectionAnchorId = selectedIds.find((id) => rowIds.has(id)) ?? null
    if (selectionAnchorId) scrollToNode(selectionAnchorId)
  }

  function applySelection(ids: NodeId[]): void {
    applyingSelection = true
    try {
      editor.select(ids)
    } finally {
      applyingSelection = false
    }
  }

  const actions: LayerTreeActions = {
    select(id, options = false) {
      const { additive = false, range = false } =
        typeof options === 'boolean' ? { additive: options } : options
      getListeners().onSelect?.(id, additive)
      const { selectedIds } = editor.state
      applySelection(
        computeTreeSelection(visibleRowIds(), selectedIds, selectionAnchorId, id, {
          additive,
          range,
        }),
      )
      // A row that was just toggled off becomes the anchor too, so the next range starts from it.
      if (!range) selectionAnchorId = id
      if (!additive && !range) syncCanvasScope(editor, id)
      scrollToNode(id)
    },
    toggleExpand(id) {
      getListeners().onToggleExpand?.(id)
      const { expanded } = state.getState()
      setExpanded(expanded.includes(id) ? expanded.filter((it) => it !== id) : [...expanded, id])
    },
    setExpanded,
    setFocused: (focused) => state.setState({ focused }),
    toggleVisibility(id) {
      getListeners().onToggleVisibility?.(id)
      editor.toggleNodeVisibility(id)
    },
    toggleLock(id) {
      getListeners().onToggleLock?.(id)
      editor.toggleNodeLock(id)
    },
    rename(id, name) {
      getListeners().onRename?.(id, name)
      // The item isn't touched here; the edit returns as a `node:updated` event and is patched in.
      editor.renameNode(id, name)
    },
  }

  function connect(): () => void {
    // React renders first and connects in an effect; the document may have changed in between.
    if (builtSceneVersion !== editor.state.sceneVersion) rebuildTree()
    const subscriptions = [
      editor.onEditorEvent('graph:replaced', rebuildTree),
      editor.onEditorEvent('page:changed', rebuildTree),
      editor.onEditorEvent('node:created', scheduleTreeRebuild),
      editor.onEditorEvent('node:deleted', scheduleTreeRebuild),
      editor.onEditorEvent('node:reparented', scheduleTreeRebuild),
      editor.onEditorEvent('node:reordered', scheduleTreeRebuild),
      editor.onEditorEvent('node:updated', patchTreeNode),
      editor.onEditorEvent('selection:changed', onSelectionChanged),
    ]
    return () => {
      // A queued microtask can't be withdrawn, but without the flag it does nothing.
      rebuildPending = false
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  // Gives the first render its rows before anything has connected.
  rebuildTree()
  return { state, patchCounts, actions, connect }
}
