// Layout and instance sync change nodes that a command never names, and running them again doesn't
// take that back: a stretched child has lost its own height, and a deleted copy its edits. So these
// changes are collected here and become part of whichever undo entry the command records.
import type { NodeId } from '../document/records/node-id'
import { pickKeys } from '../document/records/plain-data'
import type { SceneNode } from '../document/records/scene-node'

export interface DerivedChanges {
  /**
   * By node, the values that its fields had before they were first overwritten; for a deleted node
   * the whole record.
   */
  overwritten: Map<NodeId, Partial<SceneNode>>
  /** The nodes that a sync added to instances. */
  copyIds: Set<NodeId>
}

/** Collects the derived changes of one call stack and of the sync that follows it. */
export class DerivedChangeRecorder {
  /** The changes made since the last entry; the next entry takes them. */
  pending = noChanges()
  /** Set while an entry is undone or redone. */
  replay: 'undo' | 'redo' | null = null
  /** The changes of the entry that the current call stack recorded last. */
  private latest: DerivedChanges | null = null

  /** Call before the fields are overwritten. */
  keepValues(node: SceneNode, fields: readonly (keyof SceneNode)[]): void {
    const values = pickKeys(node, fields)
    // The only list that is changed in place.
    if (values.childIds) values.childIds = [...values.childIds]
    keepOldest(this.pending, node.id, values)
  }

  /** Hands the pending changes to a new entry. */
  take(): DerivedChanges {
    return this.startOver(this.pending)
  }

  /** Call it after an undo or redo, whose derived changes belong to no entry. */
  discard(): void {
    this.startOver(noChanges())
  }

  /** Call it after a sync: the changes made since the last entry are added to that entry. */
  settle(): void {
    const { latest, pending } = this
    this.pending = noChanges()
    if (!latest) return
    for (const [id, values] of pending.overwritten) keepOldest(latest, id, values)
    for (const id of pending.copyIds) latest.copyIds.add(id)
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
  return { overwritten: new Map(), copyIds: new Set() }
}

function keepOldest({ overwritten }: DerivedChanges, id: NodeId, values: Partial<SceneNode>): void {
  overwritten.set(id, { ...values, ...overwritten.get(id) })
}
