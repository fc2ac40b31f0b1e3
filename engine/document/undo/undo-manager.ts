export interface UndoEntry {
  label: string
  forward(): void
  inverse(): void
  /** Consecutive entries with the same non-empty key merge into one. */
  coalesceKey?: string
  /** Set on a step of an unfinished edit: it doesn't count toward the limit. */
  isTemporary?: boolean
}

interface UndoBatch {
  label: string
  entries: UndoEntry[]
  coalesceKey?: string
}

interface UndoOptions {
  limit?: number
  /** Wraps the entry of each edit as it is recorded. Deferred entries stay as they are. */
  decorate?(entry: UndoEntry): UndoEntry
  /** Called when an entry has reached the undo stack. */
  onRecorded?(): void
}

const DEFAULT_LIMIT = 200

function isLasting({ isTemporary }: UndoEntry): boolean {
  return !isTemporary
}

/** The undo and redo stacks of one editor. It only orders and calls the entries' closures. */
export class UndoManager {
  /** The entries to undo, oldest first. */
  undoStack: UndoEntry[] = []
  /** The next entry to redo comes last. */
  redoStack: UndoEntry[] = []
  /** Open batches, innermost last. */
  batches: UndoBatch[] = []
  /** The entry of an edit that is still growing; see `defer`. */
  deferredEntry: UndoEntry | null = null
  /** The most lasting entries to keep. There is no limit unless this is a finite number above 0. */
  readonly limit: number
  private readonly decorate: (entry: UndoEntry) => UndoEntry
  private readonly onRecorded?: () => void

  constructor({
    limit = DEFAULT_LIMIT,
    decorate = (entry) => entry,
    onRecorded,
  }: UndoOptions = {}) {
    this.limit = limit
    this.decorate = decorate
    this.onRecorded = onRecorded
  }

  get isBatching(): boolean {
    return this.batches.length > 0
  }

  get currentBatch(): UndoBatch | null {
    return this.batches.at(-1) ?? null
  }

  get canUndo(): boolean {
    return this.undoLabel !== null
  }

  get canRedo(): boolean {
    return this.redoLabel !== null
  }

  get undoLabel(): string | null {
    return (this.deferredEntry ?? this.undoStack.at(-1))?.label ?? null
  }

  get redoLabel(): string | null {
    return this.deferredEntry ? null : (this.redoStack.at(-1)?.label ?? null)
  }

  /** Performs the edit and records it. */
  execute(entry: UndoEntry): void {
    entry.forward()
    this.record(entry)
  }

  /** Another name for `execute`. */
  apply(entry: UndoEntry): void {
    this.execute(entry)
  }

  /** Records an edit that the caller has already made. */
  push(entry: UndoEntry): void {
    this.record(entry)
  }

  record(entry: UndoEntry): void {
    this.append(this.decorate(entry))
  }

  /**
   * Holds back the entry of an edit that may continue, such as a run of nudges. It is recorded by
   * `flushDeferred`, or before anything else touches the history, so the order stays true.
   */
  defer(entry: UndoEntry): void {
    this.flushDeferred()
    this.deferredEntry = entry
  }

  flushDeferred(): void {
    const entry = this.deferredEntry
    this.deferredEntry = null
    if (entry) this.append(entry)
  }

  /** Returns the label of the undone entry. */
  undo(): string | null {
    this.flushDeferred()
    const entry = this.undoStack.pop()
    if (!entry) return null
    entry.inverse()
    this.redoStack.push(entry)
    return entry.label
  }

  /** Returns the label of the redone entry. */
  redo(): string | null {
    this.flushDeferred()
    const entry = this.redoStack.pop()
    if (!entry) return null
    entry.forward()
    this.undoStack.push(entry)
    return entry.label
  }

  beginBatch(label: string, coalesceKey?: string): void {
    this.flushDeferred()
    this.batches.push({ label, entries: [], coalesceKey })
  }

  /** Records the innermost batch as one entry. An empty batch leaves no trace. */
  commitBatch(coalesceKey = this.currentBatch?.coalesceKey): void {
    const batch = this.closeBatch()
    if (batch?.entries.length) this.append(this.createBatchEntry({ ...batch, coalesceKey }))
  }

  /** Undoes and discards the entries of the innermost batch. */
  rollbackBatch(): void {
    const batch = this.closeBatch()
    if (batch) this.createBatchEntry(batch).inverse()
  }

  /** Makes the entry with this key the next to undo. The later ones must not depend on it. */
  moveToTop(coalesceKey: string): void {
    this.flushDeferred()
    const index = this.undoStack.findLastIndex((entry) => entry.coalesceKey === coalesceKey)
    if (index >= 0) this.undoStack.push(...this.undoStack.splice(index, 1))
  }

  /** Undoes and discards the newest entry, if it has this key. */
  rollbackCoalesced(coalesceKey: string): void {
    this.flushDeferred()
    if (this.undoStack.at(-1)?.coalesceKey === coalesceKey) this.undoStack.pop()?.inverse()
  }

  /** Runs `edit` in a batch, which is rolled back when it throws. */
  runBatch<T>(label: string, edit: () => T, coalesceKey?: string): T {
    this.beginBatch(label, coalesceKey)
    try {
      const result = edit()
      this.commitBatch()
      return result
    } catch (error) {
      this.rollbackBatch()
      throw error
    }
  }

  /** Removes the steps of an edit that has ended, without undoing them. */
  discardTemporary(): void {
    this.undoStack = this.undoStack.filter(isLasting)
    this.redoStack = this.redoStack.filter(isLasting)
  }

  clear(): void {
    this.undoStack = []
    this.redoStack = []
    this.batches = []
    this.deferredEntry = null
  }

  createBatchEntry({ label, entries, coalesceKey }: UndoBatch): UndoEntry {
    return {
      label,
      coalesceKey,
      forward() {
        for (const entry of entries) entry.forward()
      },
      inverse() {
        for (const entry of entries.toReversed()) entry.inverse()
      },
    }
  }

  pushUndoEntry(entry: UndoEntry): void {
    this.flushDeferred()
    const newest = this.undoStack.at(-1)
    if (entry.coalesceKey && entry.coalesceKey === newest?.coalesceKey) {
      this.undoStack.splice(-1, 1, { ...entry, inverse: newest.inverse })
    } else {
      this.undoStack.push(entry)
    }
    this.redoStack = []
    this.trimUndoStack()
    this.onRecorded?.()
  }

  trimUndoStack(): void {
    const excess = this.undoStack.filter(isLasting).length - this.limit
    if (this.limit > 0 && excess > 0) this.undoStack.splice(0, excess)
  }

  private append(entry: UndoEntry): void {
    this.flushDeferred()
    if (this.currentBatch) this.currentBatch.entries.push(entry)
    else this.pushUndoEntry(entry)
  }

  private closeBatch(): UndoBatch | undefined {
    if (this.isBatching) this.flushDeferred()
    return this.batches.pop()
  }
}
