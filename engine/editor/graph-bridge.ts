import type { Unsubscribe } from '../document/records/emitter'
import type { NodeId } from '../document/records/node-id'
import { keysOf } from '../document/records/plain-data'
import type { NodeChanges } from '../document/records/scene-node'
import { isOnUnpopulatedPage } from '../interchange/fig/file/lazy-context'
import type { EditorCommandContext } from './command-context'
import { scheduleComponentSync, scheduleSyncOfNewNode } from './component-sync'
import { invalidateRendererCaches } from './renderer-caches'

/**
 * Turns the graph's node events into cache invalidation, editor events, instance syncs and renders.
 */
export function bridgeGraphEvents(context: EditorCommandContext): Unsubscribe {
  const { graph, componentSync, derivedChanges, instanceEdits } = context
  const { renderers } = context.canvases

  function afterChange(id: NodeId | null, changes?: NodeChanges): void {
    if (id !== null) scheduleComponentSync(context, id, changes)
    context.requestRender()
  }

  function afterMove(id: NodeId, oldParentId: NodeId | null): void {
    if (isStructureEdit()) instanceEdits.addMove(graph, id, oldParentId)
    if (oldParentId !== null) scheduleComponentSync(context, oldParentId)
    afterChange(id)
  }

  /** Whether the user made the change, and not the layout, a sync or an import. */
  function isEdit(): boolean {
    const isDerived = graph.isApplyingLayout || graph.sourceMetadataPreservationDepth > 0
    return !isDerived && !componentSync.isRunning
  }

  /** Undo and redo restore the record of moves and deletions, which the result doesn't always show. */
  function isStructureEdit(): boolean {
    return isEdit() && !derivedChanges.isReplaying
  }

  return graph.onNodeEvents({
    updated(id, changes) {
      invalidateRendererCaches(renderers, id, changes, { preview: false })
      context.emitEditorEvent('node:updated', id, changes)
      if (isEdit()) instanceEdits.addFields(id, keysOf(changes))
      afterChange(id, changes)
    },
    derivedWillUpdate(node, fields) {
      derivedChanges.keepValues(node, fields)
    },
    overridesWillUpdate(instance, keys) {
      derivedChanges.keepOverrides(instance, keys)
    },
    // A tool requests its own repaint after a round of previews.
    previewUpdated(id, changes) {
      invalidateRendererCaches(renderers, id, changes, { preview: true })
    },
    created(node) {
      context.emitEditorEvent('node:created', node)
      if (componentSync.isRunning) {
        // Populating the page replaces the copies, and redo would add these to the new ones.
        if (!isOnUnpopulatedPage(graph, node.id)) derivedChanges.keepCreated(node.id)
      } else if (node.type === 'INSTANCE' && isStructureEdit())
        instanceEdits.addMove(graph, node.id, null)
      // An instance that undo restores may be outdated.
      if (derivedChanges.isReplaying) scheduleComponentSync(context, node.id)
      else scheduleSyncOfNewNode(context, node.id)
      context.requestRender()
    },
    deleted(id, node) {
      for (const renderer of renderers) {
        renderer.invalidateVectorPath(id)
        renderer.invalidateNodePicture(id)
      }
      context.emitEditorEvent('node:deleted', id)
      const isLinked = node.componentId !== null || node.type === 'COMPONENT'
      if (isLinked && isStructureEdit()) instanceEdits.addDeleted(graph, node)
      afterChange(node.parentId)
    },
    reparented(id, oldParentId, newParentId) {
      context.emitEditorEvent('node:reparented', id, oldParentId, newParentId)
      afterMove(id, oldParentId)
    },
    reordered(id, parentId, index, oldParentId) {
      context.emitEditorEvent('node:reordered', id, parentId, index)
      afterMove(id, oldParentId)
    },
  })
}
