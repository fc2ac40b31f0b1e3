// Layout and instance sync change nodes that a command never names, and running them again doesn't
// take that back: a stretched child has lost its own height, and a deleted copy its edits. So these
// changes are collected here and become part of whichever undo entry the command records.
import { parentOf } from '../document/geometry/node-transform'
import { existingNodes } from '../document/graph/traversal'
import type { InstanceOverrides } from '../document/records/component-fields'
import type { NodeId } from '../document/records/node-id'
import { keysOf, omitKeys, pickKeys } from '../document/records/plain-data'
import type { NodeLookup, SceneNode } from '../document/records/scene-node'

export interface DerivedChanges {
  /**
   * By node, the values that its fields had before they were first overwritten; for a deleted node
   * the whole record.
   */
  overwritten: Map<NodeId, Partial<SceneNode>>
  /** The nodes that a sync added to instances. */
  copyIds: Set<NodeId>
  /** By instance, the former entries of its `overrides`; undefined for those that it lacked. */
  overrides: Map<NodeId, InstanceOverrides>
  /** The same, from earlier edits without an undo entry of their own, such as each typed letter. */
  earlierOverrides: Map<NodeId, InstanceOverrides>
}

/** Collects the derived changes of one call stack and of the sync that follows it. */
export class DerivedChangeRecorder {
  /** The changes made since the last entry; the next entry takes them. */
  pending = noChanges()
  /** Set while an entry is undone or redone. */
  isReplaying = false
  /** The changes of the entry that the current call stack recorded last. */
  private latest: DerivedChanges | null = null

  /** Call before the fields are overwritten. */
  keepValues(node: SceneNode, fields: readonly (keyof SceneNode)[]): void {
    keepOldest(this.pending, node.id, valuesOf(node, fields))
  }

  /** Call before the entries of the instance's `overrides` are changed. */
  keepOverrides(instance: SceneNode, keys: readonly string[]): void {
    keepOverridesOf(this.pending, instance.id, pickKeys(instance.overrides, keys))
  }

  keepCreated(id: NodeId): void {
    addCopy(this.pending, id)
  }

  /**
   * Hands the pending changes to a new entry. While a text is being edited, that may be another
   * edit's entry, so the earlier overrides that it didn't change are left to the text's own.
   */
  take({ isTextEdited }: { isTextEdited: boolean }): DerivedChanges {
    const changes = this.startOver(this.pending)
    if (isTextEdited) {
      for (const [id, earlier] of changes.earlierOverrides) {
        const changedKeys = Object.keys(changes.overrides.get(id) ?? {})
        this.pending.earlierOverrides.set(id, omitKeys(earlier, changedKeys))
      }
    }
    return changes
  }

  /** Call it after an undo or redo, whose derived changes belong to no entry. */
  discard(): void {
    this.startOver(noChanges())
  }

  /** Call it after a sync: the changes made since the last entry are added to that entry. */
  settle(): void {
    const { latest, pending } = this
    this.pending = { ...noChanges(), earlierOverrides: pending.earlierOverrides }
    if (!latest) {
      for (const [id, overrides] of pending.overrides)
        addMissing(pending.earlierOverrides, id, overrides)
      return
    }
    for (const [id, overrides] of pending.overrides) keepOverridesOf(latest, id, overrides)
    for (const [id, values] of pending.overwritten) keepOldest(latest, id, values)
    for (const id of pending.copyIds) addCopy(latest, id)
  }

  private startOver(latest: DerivedChanges): DerivedChanges {
    this.pending = noChanges()
    this.latest = latest
    // This microtask runs after the sync, which this call stack's node events have already queued.
    queueMicrotask(() => {
      if (this.latest === latest) this.latest = null
    })
    return latest
  }
}

function noChanges(): DerivedChanges {
  return {
    overwritten: new Map(),
    copyIds: new Set(),
    overrides: new Map(),
    earlierOverrides: new Map(),
  }
}

/** A node that a sync deleted before and made again is no addition. */
function addCopy({ overwritten, copyIds }: DerivedChanges, id: NodeId): void {
  if (!overwritten.get(id)?.id) copyIds.add(id)
}

function valuesOf(node: SceneNode, fields: readonly (keyof SceneNode)[]): Partial<SceneNode> {
  const values = pickKeys(node, fields)
  // Only these are changed in place.
  if (values.childIds) values.childIds = [...values.childIds]
  if (values.overrides) values.overrides = { ...values.overrides }
  return values
}

/** The changes that take the nodes back to what they are now, once `changes` were reverted. */
export function oppositeOf(
  graph: NodeLookup,
  { overwritten, copyIds, ...former }: DerivedChanges,
): DerivedChanges {
  const opposite = noChanges()
  for (const name of ['overrides', 'earlierOverrides'] as const) {
    for (const [id, overrides] of former[name]) {
      const current = graph.getNode(id)?.overrides
      if (current) opposite[name].set(id, pickKeys(current, keysOf(overrides)))
    }
  }
  for (const [id, values] of overwritten) {
    const node = graph.getNode(id)
    if (node) keepOldest(opposite, id, valuesOf(node, keysOf(values)))
    else if (values.id) opposite.copyIds.add(id)
  }
  for (const copy of existingNodes(graph, copyIds)) {
    opposite.overwritten.set(copy.id, valuesOf(copy, keysOf(copy)))
    const parent = parentOf(copy, graph)
    if (parent) keepOldest(opposite, parent.id, valuesOf(parent, ['childIds']))
  }
  return opposite
}

function keepOldest({ overwritten }: DerivedChanges, id: NodeId, values: Partial<SceneNode>): void {
  overwritten.set(id, { ...values, ...overwritten.get(id) })
}

function keepOverridesOf(
  { overwritten, overrides }: DerivedChanges,
  id: NodeId,
  values: InstanceOverrides,
): void {
  // The record of a deleted node has them all.
  if (!overwritten.get(id)?.overrides) addMissing(overrides, id, values)
}

function addMissing(
  overridesById: Map<NodeId, InstanceOverrides>,
  id: NodeId,
  values: InstanceOverrides,
): void {
  const known = overridesById.get(id) ?? {}
  for (const key of Object.keys(values)) if (!Object.hasOwn(known, key)) known[key] = values[key]
  overridesById.set(id, known)
}
