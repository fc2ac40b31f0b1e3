import { closestNode } from '../document/graph/traversal'
import type { NodeId } from '../document/records/node-id'
import type { EditorCommandContext } from './command-context'
import { invalidateRendererCaches } from './renderer-caches'

function syncComponentsAround(context: EditorCommandContext, changedIds: readonly NodeId[]): void {
  const { graph } = context
  const componentIds = new Set(
    changedIds.flatMap(
      (id) => closestNode(graph, id, (node) => node.type === 'COMPONENT')?.id ?? [],
    ),
  )
  if (componentIds.size === 0) return
  for (const componentId of componentIds) {
    for (const [id, changes] of graph.syncInstances(componentId)) {
      invalidateRendererCaches(context.canvases.renderers, id, changes, true)
    }
  }
  context.runLayoutForNode(graph.rootId)
  context.requestRender()
}

/** Returns `scheduleComponentSync`: all changes of one call stack lead to one sync per component. */
export function createComponentSync(context: EditorCommandContext): (changedId: NodeId) => void {
  const pendingIds = new Set<NodeId>()
  let isSyncing = false

  function flush(): void {
    const changedIds = [...pendingIds]
    pendingIds.clear()
    isSyncing = true
    try {
      syncComponentsAround(context, changedIds)
    } finally {
      isSyncing = false
    }
  }

  return (changedId) => {
    // The nodes that a sync creates or lays out must not schedule another one.
    if (isSyncing) return
    if (pendingIds.size === 0) queueMicrotask(flush)
    pendingIds.add(changedId)
  }
}
