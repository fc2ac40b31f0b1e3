import { parentOf } from '../document/geometry/node-transform'
import { takesSpace } from '../document/graph/flow-children'
import { followsComponent, ownerOfContent } from '../document/graph/instance-links'
import { syncInstance } from '../document/graph/sync-instances'
import { childrenOf, closestNode, existingNodes } from '../document/graph/traversal'
import type { NodeId } from '../document/records/node-id'
import type { NodeChanges, SceneNode } from '../document/records/scene-node'
import type { EditorCommandContext } from './command-context'
import { withTextAutoResize } from './commands/nodes/text-auto-resize'
import { invalidateRendererCaches } from './renderer-caches'

/**
 * Each round lays out what the last one synced. A hugging frame in a component's grid changes in
 * every layout, and in a narrower instance every sync too, so without a limit the page would freeze.
 */
const MAX_SYNC_ROUNDS = 8

/** Syncs the instances that the change of a node may concern, once for each call stack. */
export function scheduleComponentSync(
  context: EditorCommandContext,
  id: NodeId,
  changes: NodeChanges = {},
): void {
  const { graph, componentSync: sync, derivedChanges } = context
  const { isApplyingLayout } = graph
  // What a sync writes and creates must not schedule another one, but the layout after it may
  // resize the parents of constrained layers.
  if (sync.isRunning && !isApplyingLayout) return
  const node = graph.getNode(id)
  if (!node) return
  const isImporting = graph.sourceMetadataPreservationDepth > 0 && !derivedChanges.isReplaying
  const isInInstance = ownerOfContent(graph, node) !== undefined
  if (isImporting && isInInstance) return
  // An instance has a layout of its own, so its boxes needn't equal those of the component.
  if (!(isApplyingLayout && isInInstance)) sync.changedIds.add(id)
  for (const child of dependentChildren(context, node, changes)) sync.changedIds.add(child.id)
  queueSync(context)
}

/** Syncs the instances of the components around a new node. */
export function scheduleSyncOfNewNode(context: EditorCommandContext, id: NodeId): void {
  if (context.componentSync.isRunning) return
  context.componentSync.createdIds.add(id)
  queueSync(context)
}

function queueSync(context: EditorCommandContext): void {
  const { componentSync: sync } = context
  if (sync.isQueued || sync.isRunning) return
  sync.isQueued = true
  queueMicrotask(() => {
    sync.isQueued = false
    flushComponentSync(context)
  })
}

/** The children whose boxes follow the changed size or layout of their parent. */
function dependentChildren(
  { graph }: EditorCommandContext,
  node: SceneNode,
  changes: NodeChanges,
): SceneNode[] {
  if ('layoutMode' in changes) return childrenOf(graph, node.id)
  if (!('width' in changes || 'height' in changes)) return []
  const children = childrenOf(graph, node.id)
  return node.layoutMode === 'NONE' ? children : children.filter((child) => !takesSpace(child))
}

/** Also records the edits made in instances, which undo entries and copies of a node rely on. */
function flushComponentSync(context: EditorCommandContext): void {
  const { graph, componentSync: sync, derivedChanges } = context
  context.instanceEdits.record(graph)
  sync.isRunning = true
  try {
    for (let round = 0; round < MAX_SYNC_ROUNDS && !sync.isPaused; round++) {
      if (sync.changedIds.size + sync.createdIds.size === 0) break
      syncAround(context)
    }
    if (!sync.isPaused) sync.changedIds.clear()
  } finally {
    sync.isRunning = false
    derivedChanges.settle()
  }
}

/** Syncs from inner components outward, then lays out what changed. */
function syncAround(context: EditorCommandContext): void {
  const { graph, componentSync: sync } = context
  let hasChanged = false
  while (sync.changedIds.size + sync.createdIds.size > 0) {
    for (const [id, changes] of syncOnce(context)) {
      hasChanged = true
      invalidateRendererCaches(context.canvases.renderers, id, changes, { preview: false })
      const node = graph.getNode(id)
      if (!node || !closestNode(graph, id, ({ type }) => type === 'COMPONENT')) continue
      for (const changed of [node, ...dependentChildren(context, node, changes)])
        sync.changedIds.add(changed.id)
    }
  }
  if (!hasChanged) return
  context.runLayoutForNode(graph.rootId)
  context.requestRender()
}

function syncOnce({ graph, componentSync: sync }: EditorCommandContext) {
  const { blockedIds } = sync
  const formerlyBlocked = existingNodes(graph, blockedIds)
  blockedIds.clear()
  const changedIds = new Set(sync.changedIds)
  const createdIds = new Set(sync.createdIds)
  sync.changedIds.clear()
  sync.createdIds.clear()
  const aroundIds = new Set<NodeId>()
  const componentIds = new Set<NodeId>()
  const instances = new Set<SceneNode>()
  for (const ids of [changedIds, createdIds]) {
    for (const changed of existingNodes(graph, ids)) {
      let node: SceneNode | undefined = changed
      for (; node && !aroundIds.has(node.id); node = parentOf(node, graph)) {
        aroundIds.add(node.id)
        if (node.type === 'COMPONENT') componentIds.add(node.id)
        // A new node in an instance, such as the instance's own content, is complete.
        if (ids === changedIds && followsComponent(graph, node)) instances.add(node)
      }
    }
  }
  const options = { changedIds, aroundIds, fitText: withTextAutoResize, blockedIds }
  const results = [...componentIds].map((id) => graph.syncInstances(id, options))
  for (const instance of instances) {
    if (!componentIds.has(instance.componentId ?? ''))
      results.push(syncInstance(graph, instance, options))
  }
  for (const instance of formerlyBlocked)
    results.push(syncInstance(graph, instance, { fitText: withTextAutoResize, blockedIds }))
  return results.flatMap((changes) => [...changes])
}

/**
 * Pausing keeps nodes that may still be discarded out of the instances. Resuming syncs at once, so
 * that the copies join the latest undo entry even when an undo or another edit follows in the same
 * call stack.
 */
export function setComponentSyncPaused(context: EditorCommandContext, isPaused: boolean): void {
  context.componentSync.isPaused = isPaused
  if (!isPaused) flushComponentSync(context)
}
