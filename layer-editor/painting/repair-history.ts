import type { PixelAccess } from './raster'
import { type RepairPatch, TileBackup } from './tile-backup'

const MAX_ENTRIES = 24
const MAX_BYTES = 128 * 1024 * 1024

export interface RepairHistoryEntry {
  kind: 'brush' | 'paste'
  patch: RepairPatch
}

export interface HistoryStatus {
  /** The raster differs from the loaded image. */
  dirty: boolean
  canUndo: boolean
  canRedo: boolean
}

/** Undo, redo and reset for one loaded raster. */
export class RepairHistory {
  private undoStack: RepairHistoryEntry[] = []
  private redoStack: RepairHistoryEntry[] = []
  /** The loaded pixels of every tile that was painted on. */
  private readonly loaded: TileBackup
  /** The paint of an entry evicted from the history stays on the raster, however much is undone. */
  private hasDroppedEntries = false

  constructor(
    private readonly raster: PixelAccess,
    private readonly maxBytes = MAX_BYTES,
  ) {
    this.loaded = new TileBackup(raster)
  }

  get status(): HistoryStatus {
    const canUndo = this.undoStack.length > 0
    return { dirty: canUndo || this.hasDroppedEntries, canUndo, canRedo: this.redoStack.length > 0 }
  }

  get newestKind(): RepairHistoryEntry['kind'] | undefined {
    return this.undoStack.at(-1)?.kind
  }

  /** Records what was painted since the backup was made. */
  record(kind: RepairHistoryEntry['kind'], backup: TileBackup): void {
    const patch = backup.toPatch()
    if (!patch) return
    this.loaded.adopt(backup)
    this.undoStack.push({ kind, patch })
    this.redoStack = []
    while (this.undoStack.length > 1 && this.exceedsCap()) {
      this.undoStack.shift()
      this.hasDroppedEntries = true
    }
  }

  undo(): RepairHistoryEntry | undefined {
    return this.step(this.undoStack, this.redoStack, 'before')
  }

  redo(): RepairHistoryEntry | undefined {
    return this.step(this.redoStack, this.undoStack, 'after')
  }

  reset(): void {
    this.loaded.restore()
    this.undoStack = []
    this.redoStack = []
    this.hasDroppedEntries = false
  }

  private step(from: RepairHistoryEntry[], to: RepairHistoryEntry[], pixels: 'before' | 'after') {
    const entry = from.pop()
    if (!entry) return undefined
    this.raster.putImageData(entry.patch[pixels], entry.patch.x, entry.patch.y)
    to.push(entry)
    return entry
  }

  private exceedsCap(): boolean {
    const bytes = this.undoStack.reduce(
      (sum, { patch }) => sum + patch.before.data.byteLength + patch.after.data.byteLength,
      0,
    )
    return this.undoStack.length > MAX_ENTRIES || bytes > this.maxBytes
  }
}
