import { closestNode } from '../document/graph/traversal'
import type { NodeId } from '../document/records/node-id'
import type { NodeLookup } from '../document/records/scene-node'
import type { EditorCommandContext } from './command-context'
import { invalidateRendererCaches } from './renderer-caches'

function componentsAround(graph: NodeLookup, ids: readonly NodeId[]): Set<NodeId> {
  return new Set(
    ids.flatMap((id) => closestNode(graph, id, (node) => node.type === 'COMPONENT')?.id ?? []),
  )
}

/** Syncs the component's instances, then repeats for each outer component that the sync changed. */
function syncOutward(
  context: EditorCommandContext,
  componentId: NodeId,
  innerIds: readonly NodeId[] = [],
): void {
  // Pasting can nest two components in each other.
  if (innerIds.includes(componentId)) return
  const { graph, derivedChanges } = context
  const changedIds: NodeId[] = []
  const unsubscribe = graph.onNodeEvents({
    created({ id }) {
      derivedChanges.pending.copyIds.add(id)
      changedIds.push(id)
    },
  })
  try {
    const synced = graph.syncInstances(componentId, (node, fields) =>
      derivedChanges.keepValues(node, fields),
    )
    for (const [id, changes] of synced) {
      invalidateRendererCaches(context.canvases.renderers, id, changes, true)
      changedIds.push(id)
    }
  } finally {
    unsubscribe()
  }
  if (changedIds.length > 0) derivedChanges.pending.componentIds.add(componentId)
  for (const outerId of componentsAround(graph, changedIds))
    syncOutward(context, outerId, [...innerIds, componentId])
}

function syncComponentsAround(context: EditorCommandContext, changedIds: readonly NodeId[]): void {
  const componentIds = componentsAround(context.graph, changedIds)
  if (componentIds.size === 0) return
  for (const componentId of componentIds) syncOutward(context, componentId)
  context.runLayoutForNode(context.graph.rootId)
  context.requestRender()
}

function flushComponentSync(context: EditorCommandContext): void {
  const sync = context.componentSync
  sync.isRunning = true
  try {
    if (sync.isPaused) return
    const changedIds = [...sync.pendingIds]
    sync.pendingIds.clear()
    syncComponentsAround(context, changedIds)
  } finally {
    sync.isRunning = false
    context.derivedChanges.settle()
  }
}

/** All changes of one call stack lead to one sync per component. */
export function scheduleComponentSync(context: EditorCommandContext, changedId: NodeId): void {
  const sync = context.componentSync
  // The nodes that a sync creates or lays out must not schedule another one.
  if (sync.isRunning || context.derivedChanges.isSyncSuspended) return
  sync.pendingIds.add(changedId)
  if (sync.isQueued) return
  sync.isQueued = true
  queueMicrotask(() => {
    sync.isQueued = false
    flushComponentSync(context)
  })
}

/**
 * Pausing keeps nodes that may still be discarded out of the instances, since a sync never removes
 * copies. Resuming syncs at once, so that the copies join the latest undo entry even when an undo
 * or another edit follows in the same call stack.
 */
export function setComponentSyncPaused(context: EditorCommandContext, isPaused: boolean): void {
  context.componentSync.isPaused = isPaused
  if (!isPaused) flushComponentSync(context)
}
