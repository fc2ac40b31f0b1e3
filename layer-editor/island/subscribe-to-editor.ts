import type { NodeId } from '../../engine/document/records/node-id'
import type { NodeChanges, SceneNode } from '../../engine/document/records/scene-node'
import { editingLocked } from './gates'
import type { Island } from './island'
import { hasReviewLayers } from './layer-list/review'
import { dismissNotice, showNotice } from './notice'
import { finishTextEdit, selectedNode } from './selection'
import { enforceProtectedNode } from './structure/enforce-protected-node'
import { prepareNewNode } from './structure/prepare-new-node'
import { isProtected } from './structure/protected-nodes'
import { restoreStructure } from './structure/restore-structure'
import { rememberVisibility } from './structure/visibility'
import { keepTextFitted } from './text/keep-text-fitted'
import { keepTextSaveable } from './text/keep-text-saveable'
import { bumpViewTick, markDocumentDirty } from './tracking'
import { keepPanOnDevicePixels } from './workspace/keep-pan-on-device-pixels'

/** Turns the editor's events into island state. Returns the unsubscribe functions. */
export function subscribeToEditor(island: Island): (() => void)[] {
  const { editor, store } = island
  return [
    editor.onEditorEvent('node:created', (node) => onNodeCreated(island, node)),
    editor.onEditorEvent('node:updated', (id, changes) => onNodeUpdated(island, id, changes)),
    editor.onEditorEvent('node:deleted', (id) => onNodeDeleted(island, id)),
    editor.onEditorEvent('node:reparented', (id) => onNodeReparented(island, id)),
    editor.onEditorEvent('node:reordered', (id) => onTreeChanged(island, id, id)),
    editor.onEditorEvent('selection:changed', () => {
      store.setState({ exportMenuSurface: null, selectedCanvasRow: null, fontSearchText: '' })
      dismissNotice(island)
      bumpViewTick(island)
    }),
    // Every node event is followed by this one.
    editor.onEditorEvent('render:requested', () => bumpViewTick(island)),
    editor.onEditorEvent('viewport:changed', () => bumpViewTick(island)),
    editor.onEditorEvent('history:recorded', () => {
      dismissNotice(island)
      bumpViewTick(island)
    }),
    ...trackDragPreviews(island),
    keepTextFitted(island),
    keepPanOnDevicePixels(island),
    editor.onEditorEvent('tool:changed', (activeTool) => {
      store.setState({ activeTool })
      dismissNotice(island)
    }),
    finishTextEditOnLock(island),
    store.subscribe(({ reviewOnly }) => {
      if (reviewOnly && !hasReviewLayers(island)) store.setState({ reviewOnly: false })
    }),
  ]
}

function onNodeCreated(island: Island, node: SceneNode): void {
  prepareNewNode(island, node)
  markDocumentDirty(island, node.id)
}

function onNodeUpdated(island: Island, id: NodeId, changes: NodeChanges): void {
  if (island.trackingDepth > 0) return
  for (const feature of island.features) feature.nodeEdited?.(id)
  keepTextSaveable(island, id, changes)
  const protection = enforceProtectedNode(island, id)
  // Only a change of `visible` is the user's choice: the current view may be hiding the node.
  if ('visible' in changes) rememberVisibility(island, id)
  if (protection !== 'immutable') markDocumentDirty(island, id)
}

function onNodeDeleted(island: Island, id: NodeId): void {
  if (isProtected(island, id)) showNotice(island, '固定画布结构不能删除，正在恢复文档。')
  onTreeChanged(island, id, id)
}

function onNodeReparented(island: Island, id: NodeId): void {
  if (island.trackingDepth === 0) for (const feature of island.features) feature.nodeEdited?.(id)
  // The node may have moved from one view's group to the other's, so both previews are redrawn.
  onTreeChanged(island, id, undefined)
}

function onTreeChanged(island: Island, id: NodeId, changedNodeId: NodeId | undefined): void {
  if (isProtected(island, id)) void restoreStructure(island)
  else markDocumentDirty(island, changedNodeId)
}

/** A drag changes the graph without node events, and emits none if it ends where it began. */
function trackDragPreviews(island: Island): (() => void)[] {
  const { editor, store } = island
  let shownVersion = editor.graph.positionPreviewVersion
  const onRedraw = () => {
    if (editor.graph.positionPreviewVersion === shownVersion) return
    shownVersion = editor.graph.positionPreviewVersion
    // A save in the middle of the drag holds a position that the graph has now left.
    const { saveState } = store.getState()
    if (saveState === 'saved' || saveState === 'saving') {
      // With the id, the other panel's preview is not redrawn during the drag.
      markDocumentDirty(island, selectedNode(island)?.id)
    }
    // The fields and the review boxes follow the drag.
    bumpViewTick(island)
  }
  return [
    editor.onEditorEvent('repaint:requested', onRedraw),
    editor.onEditorEvent('render:requested', onRedraw),
  ]
}

/** Commits the text edit when editing locks, or the hidden text area would keep taking keys. */
function finishTextEditOnLock(island: Island): () => void {
  let wasLocked = editingLocked(island)
  return island.store.subscribe(() => {
    if (editingLocked(island) === wasLocked) return
    wasLocked = !wasLocked
    if (wasLocked) finishTextEdit(island)
  })
}
