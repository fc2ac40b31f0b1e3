import type { Emitter, Unsubscribe } from '../records/emitter'
import type { NodeId } from '../records/node-id'
import type { NodeChanges, SceneNode } from '../records/scene-node'

/** Emitted synchronously, once the graph is consistent again. */
export interface NodeEvents {
  'node:created': [node: SceneNode]
  'node:updated': [id: NodeId, changes: NodeChanges]
  /** Emitted before the update, while the node still has the values that layout overwrites. */
  'node:layoutWillUpdate': [node: SceneNode, changes: NodeChanges]
  'node:previewUpdated': [id: NodeId, changes: NodeChanges]
  'node:deleted': [id: NodeId]
  'node:reparented': [id: NodeId, oldParentId: NodeId | null, newParentId: NodeId]
  'node:reordered': [id: NodeId, parentId: NodeId, index: number]
}

export interface NodeEventHandlers {
  created?(...args: NodeEvents['node:created']): void
  updated?(...args: NodeEvents['node:updated']): void
  layoutWillUpdate?(...args: NodeEvents['node:layoutWillUpdate']): void
  previewUpdated?(...args: NodeEvents['node:previewUpdated']): void
  deleted?(...args: NodeEvents['node:deleted']): void
  reparented?(...args: NodeEvents['node:reparented']): void
  reordered?(...args: NodeEvents['node:reordered']): void
}

export function subscribeToNodeEvents(
  emitter: Emitter<NodeEvents>,
  handlers: NodeEventHandlers,
): Unsubscribe {
  const { created, updated, layoutWillUpdate, previewUpdated, deleted, reparented, reordered } =
    handlers
  const subscriptions = [
    created && emitter.on('node:created', created),
    updated && emitter.on('node:updated', updated),
    layoutWillUpdate && emitter.on('node:layoutWillUpdate', layoutWillUpdate),
    previewUpdated && emitter.on('node:previewUpdated', previewUpdated),
    deleted && emitter.on('node:deleted', deleted),
    reparented && emitter.on('node:reparented', reparented),
    reordered && emitter.on('node:reordered', reordered),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe?.()
  }
}
