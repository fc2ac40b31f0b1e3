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

/** Syncs the component's instances, then those of each component in which that changed something. */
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

/** Returns `scheduleComponentSync`: all changes of one call stack lead to one sync per component. */
export function createComponentSync(context: EditorCommandContext): (changedId: NodeId) => void {
  const pendingIds = new Set<NodeId>()
  let isQueued = false
  let isSyncing = false

  function flush(): void {
    isQueued = false
    isSyncing = true
    try {
      if (context.derivedChanges.isSyncPaused) return
      const changedIds = [...pendingIds]
      pendingIds.clear()
      syncComponentsAround(context, changedIds)
    } finally {
      isSyncing = false
      context.derivedChanges.settle()
    }
  }

  return (changedId) => {
    // The nodes that a sync creates or lays out must not schedule another one.
    if (isSyncing || context.derivedChanges.isSyncSuspended) return
    if (!isQueued) queueMicrotask(flush)
    isQueued = true
    pendingIds.add(changedId)
  }
}

/** Keeps nodes that may yet be discarded out of the instances, from which no sync would remove them. */
export function setComponentSyncPaused(context: EditorCommandContext, isPaused: boolean): void {
  context.derivedChanges.isSyncPaused = isPaused
}
