/*
 * Defines the events that a graph emits about its nodes and connects a set of optional handlers to
 * them. `NodeEvents` fixes the arguments of each event, and the handler types are derived from it,
 * so both stay in agreement. `subscribeToNodeEvents` registers the handlers that are present and
 * returns a single function that ends all of these subscriptions.
 */
import type { Emitter, Unsubscribe } from '../records/emitter'
import type { NodeId } from '../records/node-id'
import type { NodeChanges, SceneNode } from '../records/scene-node'

/** Emitted synchronously, once the graph is consistent again. */
export interface NodeEvents {
  'node:created': [node: SceneNode]
  'node:updated': [id: NodeId, changes: NodeChanges]
  /** Emitted before layout or an instance sync overwrites these fields, or deletes the node. */
  'node:derivedWillUpdate': [node: SceneNode, fields: readonly (keyof SceneNode)[]]
  /** Emitted before these entries of an instance's `overrides` are changed in place. */
  'node:overridesWillUpdate': [instance: SceneNode, keys: readonly string[]]
  'node:previewUpdated': [id: NodeId, changes: NodeChanges]
  /** The record keeps its `parentId`. */
  'node:deleted': [id: NodeId, node: SceneNode]
  'node:reparented': [id: NodeId, oldParentId: NodeId | null, newParentId: NodeId]
  'node:reordered': [id: NodeId, parentId: NodeId, index: number, oldParentId: NodeId | null]
}

export interface NodeEventHandlers {
  created?(...args: NodeEvents['node:created']): void
  updated?(...args: NodeEvents['node:updated']): void
  derivedWillUpdate?(...args: NodeEvents['node:derivedWillUpdate']): void
  /**
   * The `overrides` object is the same before and after the change, so a handler that needs the
   * old entries has to copy them during this call.
   */
  overridesWillUpdate?(...args: NodeEvents['node:overridesWillUpdate']): void
  previewUpdated?(...args: NodeEvents['node:previewUpdated']): void
  deleted?(...args: NodeEvents['node:deleted']): void
  reparented?(...args: NodeEvents['node:reparented']): void
  reordered?(...args: NodeEvents['node:reordered']): void
}

export function subscribeToNodeEvents(
  emitter: Emitter<NodeEvents>,
  handlers: NodeEventHandlers,
): Unsubscribe {
  // Taken out of the object once, so handlers run without it as `this`, and replacing one there
  // later has no effect.
  const { created, updated, previewUpdated, deleted, reparented, reordered } = handlers
  const { derivedWillUpdate, overridesWillUpdate } = handlers
  // A missing handler leaves undefined in its place, which the optional call below skips.
  const subscriptions = [
    created && emitter.on('node:created', created),
    updated && emitter.on('node:updated', updated),
    derivedWillUpdate && emitter.on('node:derivedWillUpdate', derivedWillUpdate),
    overridesWillUpdate && emitter.on('node:overridesWillUpdate', overridesWillUpdate),
    previewUpdated && emitter.on('node:previewUpdated', previewUpdated),
    deleted && emitter.on('node:deleted', deleted),
    reparented && emitter.on('node:reparented', reparented),
    reordered && emitter.on('node:reordered', reordered),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe?.()
  }
}
