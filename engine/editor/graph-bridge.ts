import type { Unsubscribe } from '../document/records/emitter'
import type { NodeId } from '../document/records/node-id'
import { keysOf } from '../document/records/plain-data'
import type { EditorCommandContext } from './command-context'
import { scheduleComponentSync } from './component-sync'
import { invalidateRendererCaches } from './renderer-caches'

/**
 * Turns the graph's node events into cache invalidation, editor events, instance syncs and renders.
 */
export function bridgeGraphEvents(context: EditorCommandContext): Unsubscribe {
  const { renderers } = context.canvases

  function afterChange(id: NodeId): void {
    scheduleComponentSync(context, id)
    context.requestRender()
  }

  return context.graph.onNodeEvents({
    updated(id, changes) {
      invalidateRendererCaches(renderers, id, changes, true)
      context.emitEditorEvent('node:updated', id, changes)
      afterChange(id)
    },
    layoutWillUpdate(node, changes) {
      context.derivedChanges.keepValues(node, keysOf(changes))
    },
    // A tool requests its own repaint after a round of previews.
    previewUpdated(id, changes) {
      invalidateRendererCaches(renderers, id, changes, false)
    },
    created(node) {
      context.emitEditorEvent('node:created', node)
      afterChange(node.id)
    },
    deleted(id) {
      for (const renderer of renderers) {
        renderer.invalidateVectorPath(id)
        renderer.invalidateNodePicture(id)
      }
      context.emitEditorEvent('node:deleted', id)
      afterChange(id)
    },
    reparented(id, oldParentId, newParentId) {
      context.emitEditorEvent('node:reparented', id, oldParentId, newParentId)
      afterChange(id)
    },
    reordered(id, parentId, index) {
      context.emitEditorEvent('node:reordered', id, parentId, index)
      afterChange(id)
    },
  })
}
