import { parentOf } from '../geometry/node-transform'
import { copyIdOfKey, overrideKeyOf } from '../records/component-fields'
import type { NodeId } from '../records/node-id'
import { keysOf, pickKeys, valuesEqual } from '../records/plain-data'
import type { NodeChanges, NodeLookup, SceneNode } from '../records/scene-node'
import type { GraphCore } from './graph-core'
import { contentFieldsOf } from './inherited-fields'
import {
  copiesByOriginal,
  hasOwnContent,
  isCopyOf,
  isMovedCopy,
  originalIdOf,
  ownerOf,
} from './instance-links'
import { instanceCopyFields } from './instances'
import { ownFieldKey, recordFieldEdits, removalKeyOf, setOverrides } from './own-edits'
import { childrenOf, closestNode, descendantsOf, subtreeNodes } from './traversal'
import { reorderChild, reparentNode } from './tree-edits'

// The structure of an instance comes from its component, except for what the user added, moved or
// deleted in it.

export interface ContentSync {
  graph: GraphCore
  component: SceneNode
  instance: SceneNode
  /** The changed fields by node. A node whose children only moved has an empty entry. */
  changed: Map<NodeId, NodeChanges>
  /** By original id. Searched for only when a node's children don't match those of its original. */
  copies?: Map<NodeId, SceneNode>
  /** The copies whose originals are gone, by their own id. */
  orphans?: Map<NodeId, SceneNode>
}

export interface CopyPair {
  original: SceneNode
  copy: SceneNode
  isNew?: boolean
}

/** Makes the copy's children match those of its original, and returns them in pairs. */
export function arrangeChildren(
  sync: ContentSync,
  original: SceneNode,
  parent: SceneNode,
): CopyPair[] {
  const { graph, instance } = sync
  const originals = childrenOf(graph, original.id)
  const children = childrenOf(graph, parent.id)
  const isMatching =
    originals.length === children.length &&
    originals.every((it, index) => isCopyOf(graph, instance, it, children[index]!))
  if (isMatching) return originals.map((it, index) => ({ original: it, copy: children[index]! }))

  if (!sync.copies) findCopies(sync)
  const pairs: CopyPair[] = []
  const placedIds: NodeId[] = []
  const oldIds = new Set(parent.childIds)
  for (const it of originals) {
    const pair = pairOf(sync, it, parent)
    if (!pair) {
      pairs.push(...remainingCopies(sync, it))
      continue
    }
    pairs.push(pair)
    const { copy } = pair
    if (isMovedCopy(instance, copy)) continue
    if (copy.parentId !== parent.id) moveCopy(sync, copy, parent)
    if (copy.parentId === parent.id) placedIds.push(copy.id)
  }
  const hasOwnOrder = Object.hasOwn(instance.overrides, ownFieldKey(instance, parent, 'childIds'))
  setChildOrder(
    sync,
    parent,
    hasOwnOrder
      ? insertNewChildren(parent.childIds, placedIds, oldIds)
      : mergeAddedChildren(sync, parent.childIds, placedIds, oldIds),
  )
  return pairs
}

/** Undefined when the user deleted the copy. */
function pairOf(sync: ContentSync, original: SceneNode, parent: SceneNode): CopyPair | undefined {
  const { graph, instance, copies } = sync
  const existing = copies?.get(original.id)
  if (existing) return { original, copy: existing }
  if (Object.hasOwn(instance.overrides, removalKeyOf(original.id))) return undefined
  const fields: Partial<SceneNode> & Pick<SceneNode, 'type'> = instanceCopyFields(original)
  // The id is derived, because redo creates the copy again and later undo entries refer to its id.
  fields.id = `${instance.id}/${original.id}`
  while (graph.getNode(fields.id)) fields.id = `${instance.id}/${fields.id}`
  const copy = graph.createNode(fields.type, parent.id, fields)
  markChanged(sync, parent)
  takeEditsOfOrphan(sync, copy)
  copies?.set(original.id, copy)
  return { original, copy, isNew: true }
}

export function findCopies(sync: ContentSync): void {
  const { graph, component, instance } = sync
  const originalIds = new Set(descendantsOf(graph, component.id).map(({ id }) => id))
  sync.copies = copiesByOriginal(graph, instance)
  sync.orphans = new Map()
  for (const [originalId, copy] of sync.copies)
    if (!originalIds.has(originalId)) sync.orphans.set(copy.id, copy)
}

/** Identifies a layer by its name, in whichever variant of a component. */
function layerKeyOf(graph: NodeLookup, copy: SceneNode): string {
  const isInstance = ({ id, type }: SceneNode) => type === 'INSTANCE' && id !== copy.id
  return `${closestNode(graph, copy.id, isInstance)?.id} ${copy.type} ${copy.name}`
}

/**
 * Gives a new copy what the user changed in the layer that it replaces, as after switching the
 * variant. Its place and size stay those of the component, so a text's resize mode does too.
 */
function takeEditsOfOrphan({ graph, instance, orphans, changed }: ContentSync, copy: SceneNode) {
  if (!orphans?.size) return
  const key = layerKeyOf(graph, copy)
  const orphan = [...orphans.values()].find((it) => layerKeyOf(graph, it) === key)
  if (!orphan) return
  const fields = contentFieldsOf(graph, orphan).filter(
    (field) =>
      field !== 'textAutoResize' &&
      Object.hasOwn(instance.overrides, overrideKeyOf(orphan.id, field)),
  )
  if (fields.length === 0) return
  const values = pickKeys(orphan, fields)
  Object.assign(copy, values)
  changed.set(copy.id, values)
  setOverrides(
    graph,
    instance,
    Object.fromEntries(
      fields.map((field) => [
        overrideKeyOf(copy.id, field),
        instance.overrides[overrideKeyOf(orphan.id, field)],
      ]),
    ),
  )
}

/** The copies of an original's content when the user deleted its own copy, as by ungrouping it. */
function remainingCopies(sync: ContentSync, original: SceneNode): CopyPair[] {
  return childrenOf(sync.graph, original.id).flatMap((child) => {
    const copy = sync.copies?.get(child.id)
    return copy ? { original: child, copy } : remainingCopies(sync, child)
  })
}

function markChanged({ changed }: ContentSync, node: SceneNode): void {
  if (!changed.has(node.id)) changed.set(node.id, {})
}

/** Lets undo restore the parent's children. Call before they change. */
function keepChildren(sync: ContentSync, parent: SceneNode | undefined): void {
  if (!parent) return
  sync.graph.emitter.emit('node:derivedWillUpdate', parent, ['childIds'])
  markChanged(sync, parent)
}

/** Lets undo restore the node's place. Call before it moves to another parent. */
function keepPlacement(sync: ContentSync, node: SceneNode, parent: SceneNode): void {
  keepChildren(sync, sync.graph.getNode(node.parentId ?? ''))
  keepChildren(sync, parent)
  sync.graph.emitter.emit('node:derivedWillUpdate', node, ['x', 'y'])
}

function moveCopy(sync: ContentSync, copy: SceneNode, parent: SceneNode): void {
  keepPlacement(sync, copy, parent)
  markChanged(sync, copy)
  reorderChild(sync.graph, copy.id, parent.id, Infinity)
}

function setChildOrder(sync: ContentSync, parent: SceneNode, order: NodeId[]): void {
  if (valuesEqual(order, parent.childIds)) return
  keepChildren(sync, parent)
  parent.childIds = order
  // One event is enough for a layer list to read the new order.
  sync.graph.emitter.emit('node:reordered', order[0]!, parent.id, 0, parent.id)
}

/**
 * The copies in their originals' order. A layer that the user added, or an orphan that may hold one,
 * stays above the copy that it was above, or at the top.
 */
function mergeAddedChildren(
  { orphans }: ContentSync,
  childIds: readonly NodeId[],
  placedIds: readonly NodeId[],
  oldIds: ReadonlySet<NodeId>,
): NodeId[] {
  const placed = new Set(placedIds)
  const isOrphan = (id: NodeId) => orphans?.has(id) ?? false
  const copyIds = childIds.filter((id) => oldIds.has(id) && (placed.has(id) || isOrphan(id)))
  const top = childIds.indexOf(copyIds.at(-1) ?? '')
  const addedAbove = new Map<NodeId | undefined, NodeId[]>()
  let below: NodeId | undefined
  for (const id of childIds.slice(0, top + 1)) {
    if (placed.has(id)) {
      below = id
      continue
    }
    if (isOrphan(id)) {
      // The copy that replaces an orphan is likely at the same position in the stack.
      const replacement = placedIds[copyIds.indexOf(id)] ?? placedIds.at(-1)
      if (replacement && !oldIds.has(replacement)) below = replacement
    }
    addedAbove.set(below, [...(addedAbove.get(below) ?? []), id])
  }
  return [
    ...(addedAbove.get(undefined) ?? []),
    ...placedIds.flatMap((id) => [id, ...(addedAbove.get(id) ?? [])]),
    ...childIds.slice(top + 1).filter((id) => !placed.has(id)),
  ]
}

/** The order that the user gave the children, with each new copy above the one it follows. */
function insertNewChildren(
  childIds: readonly NodeId[],
  placedIds: readonly NodeId[],
  oldIds: ReadonlySet<NodeId>,
): NodeId[] {
  const order = childIds.filter((id) => oldIds.has(id))
  for (const [index, id] of placedIds.entries())
    if (!oldIds.has(id)) order.splice(order.indexOf(placedIds[index - 1] ?? '') + 1, 0, id)
  return order
}

/** Deletes the copies whose originals are gone. What the user put into them moves out first. */
export function removeOrphans(sync: ContentSync): void {
  const { graph, instance, orphans } = sync
  if (!orphans?.size) return
  let hasMovedLayers = false
  const isCopyOfOrphan = (node: SceneNode) => {
    if (orphans.has(node.id)) return true
    const owner = ownerOf(graph, node)
    // A swapped instance owns its content.
    return (
      owner !== undefined &&
      owner !== instance &&
      hasOwnContent(graph, instance, owner) &&
      originalIdOf(graph, owner, node) !== null
    )
  }
  function keepContent(parent: SceneNode, orphan: SceneNode): void {
    for (const child of childrenOf(graph, parent.id)) {
      if (isCopyOfOrphan(child)) {
        keepContent(child, orphan)
      } else {
        moveOut(sync, child, orphan)
        hasMovedLayers = true
      }
    }
  }
  for (const orphan of orphans.values()) {
    if (!graph.getNode(orphan.id)) continue
    keepContent(orphan, orphan)
    deleteLayer(sync, orphan)
  }
  const staleKeys = Object.keys(instance.overrides).filter((key) => orphans.has(copyIdOfKey(key)))
  setOverrides(graph, instance, Object.fromEntries(staleKeys.map((key) => [key, undefined])))
  if (!hasMovedLayers) return
  // The moved layers may hold copies that the first search skipped, inside a nested instance.
  findCopies(sync)
  removeOrphans(sync)
}

/** Deletes the layer and a group or frame of the user's that held nothing else. */
function deleteLayer(sync: ContentSync, layer: SceneNode): void {
  const { graph, instance } = sync
  const parent = parentOf(layer, graph)
  for (const node of subtreeNodes(graph, [layer.id]))
    graph.emitter.emit('node:derivedWillUpdate', node, keysOf(node))
  keepChildren(sync, parent)
  graph.deleteNode(layer.id)
  const isAdded = parent && parent !== instance && !originalIdOf(graph, instance, parent)
  if (isAdded && parent.childIds.length === 0) deleteLayer(sync, parent)
}

/** Moves the node in front of `orphan`, without moving it on the page. */
function moveOut(sync: ContentSync, node: SceneNode, orphan: SceneNode): void {
  const { graph, changed } = sync
  const parent = graph.getNode(orphan.parentId ?? '')
  if (!parent) return
  keepPlacement(sync, node, parent)
  reparentNode(graph, node.id, parent.id)
  changed.set(node.id, { ...changed.get(node.id), ...pickKeys(node, ['x', 'y']) })
  reorderChild(graph, node.id, parent.id, parent.childIds.indexOf(orphan.id) + 1)
  recordFieldEdits(graph, node, new Set(['x', 'y']))
}
