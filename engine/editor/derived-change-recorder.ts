// Layout and instance sync change nodes that a command never names, and running them again doesn't
// take that back: a stretched child has lost its own height, and a sync removes no copies. So these
// changes are collected here and become part of whichever undo entry the command records.
import type { NodeId } from '../document/records/node-id'
import { pickKeys } from '../document/records/plain-data'
import type { SceneNode } from '../document/records/scene-node'

export interface DerivedChanges {
  /** By node, the values that its fields had before layout or a sync first overwrote them. */
  overwritten: Map<NodeId, Partial<SceneNode>>
  /** The nodes that a sync added to instances. */
  copyIds: Set<NodeId>
  /** The components whose sync changed something. */
  componentIds: Set<NodeId>
  /** Set when the sync belongs to this entry alone; see `coversSync`. */
  syncVersion?: number
}

/** The entry that the current call stack recorded last. */
interface LatestEntry {
  changes: DerivedChanges
  syncVersion: number | undefined
}

/** Collects the derived changes of one call stack and of the sync that follows it. */
export class DerivedChangeRecorder {
  /** The changes made since the last entry; the next entry takes them. */
  pending = noChanges()
  /** While set, node events schedule no sync. */
  isSyncSuspended = false
  private latest: LatestEntry | 'undo or redo' | null = null
  /** Incremented by each sync that follows an edit without an entry, such as a step of a drag. */
  private syncVersion = 0
  private syncVersionAtLastEntry = 0

  /** Call before the fields are overwritten. */
  keepValues(node: SceneNode, fields: readonly (keyof SceneNode)[]): void {
    keepOldest(this.pending, node.id, pickKeys(node, fields))
  }

  /**
   * Hands the pending changes to a new entry. `isWholeStep` is false if the entry may be merged.
   */
  take(isWholeStep: boolean): DerivedChanges {
    const changes = this.pending
    const isAlone = isWholeStep && this.latest === null
    this.startOver({ changes, syncVersion: isAlone ? this.syncVersionAtLastEntry : undefined })
    this.syncVersionAtLastEntry = this.syncVersion
    return changes
  }

  /** Call it after an undo or redo, whose derived changes belong to no entry. */
  discard(): void {
    this.startOver('undo or redo')
  }

  /** Call it after a sync: the changes made since the last entry are added to that entry. */
  settle(): void {
    const { latest, pending } = this
    this.pending = noChanges()
    if (latest === null && pending.componentIds.size > 0) this.syncVersion++
    if (latest === null || latest === 'undo or redo') return
    const { changes, syncVersion } = latest
    for (const [id, values] of pending.overwritten) keepOldest(changes, id, values)
    for (const id of pending.copyIds) changes.copyIds.add(id)
    for (const id of pending.componentIds) changes.componentIds.add(id)
    changes.syncVersion = syncVersion
  }

  /** Whether reverting these changes puts every instance as it was before their entry's edit. */
  coversSync({ syncVersion }: DerivedChanges): boolean {
    return syncVersion === this.syncVersion
  }

  private startOver(latest: LatestEntry | 'undo or redo'): void {
    this.pending = noChanges()
    this.latest = latest
    // This microtask runs after the sync, which this call stack's node events have already queued.
    queueMicrotask(() => {
      if (this.latest === latest) this.latest = null
    })
  }
}

function noChanges(): DerivedChanges {
  return { overwritten: new Map(), copyIds: new Set(), componentIds: new Set() }
}

function keepOldest({ overwritten }: DerivedChanges, id: NodeId, values: Partial<SceneNode>): void {
  overwritten.set(id, { ...values, ...overwritten.get(id) })
}
