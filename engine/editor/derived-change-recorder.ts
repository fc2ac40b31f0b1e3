// Layout and instance sync change nodes that a command never names, and running them again doesn't
// take that back: a stretched child has lost its own height, and a sync removes no copies. So these
// changes are collected here and become part of whichever undo entry the command records.
import type { NodeId } from '../document/records/node-id'
import { keysOf, pickKeys } from '../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../document/records/scene-node'

interface DerivedChanges {
  /** The values from before layout first overwrote them. */
  overwritten: Map<NodeId, NodeChanges>
  /** The nodes that a sync added to instances. */
  copyIds: NodeId[]
}

/** Collects the derived changes of one call stack and of the sync that follows it. */
export class DerivedChangeRecorder {
  /** Made since the last entry; the next one takes them. */
  private pending = noChanges()
  /** Those of the entry that this call stack recorded last. */
  private latest: DerivedChanges | null = null

  noteLayoutUpdate(node: SceneNode, changes: NodeChanges): void {
    keepOldValues(this.pending, node.id, pickKeys(node, keysOf(changes)))
  }

  noteCopy(id: NodeId): void {
    this.pending.copyIds.push(id)
  }

  /** Hands the pending changes to a new entry. */
  take(): DerivedChanges {
    const taken = this.pending
    this.pending = noChanges()
    this.latest = taken
    // Runs after the sync, which the command's own node events have already queued.
    queueMicrotask(() => {
      if (this.latest === taken) this.latest = null
    })
    return taken
  }

  /** After a sync: what came after the last entry joins it. Edits without an entry keep nothing. */
  settle(): void {
    const { latest, pending } = this
    this.discard()
    if (!latest) return
    for (const [id, values] of pending.overwritten) keepOldValues(latest, id, values)
    latest.copyIds = latest.copyIds.concat(pending.copyIds)
  }

  discard(): void {
    this.pending = noChanges()
    this.latest = null
  }
}

function noChanges(): DerivedChanges {
  return { overwritten: new Map(), copyIds: [] }
}

function keepOldValues({ overwritten }: DerivedChanges, id: NodeId, values: NodeChanges): void {
  overwritten.set(id, { ...values, ...overwritten.get(id) })
}
