import type { PixelAccess } from './raster'
import { TileBackup } from './tile-backup'

const MAX_ENTRIES = 24
export const MAX_BYTES = 128 * 1024 * 1024

export interface RepairHistoryEntry {
  /** The pixels before the entry's edit, or after it once that is undone. */
  backup: TileBackup
  /** The image that the edit pasted; null for a brush stroke. */
  pasted: Blob | null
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
    raster: PixelAccess,
    private readonly maxBytes = MAX_BYTES,
  ) {
    this.loaded = new TileBackup(raster)
  }

  get status(): HistoryStatus {
    const canUndo = this.undoStack.length > 0
    return { dirty: canUndo || this.hasDroppedEntries, canUndo, canRedo: this.redoStack.length > 0 }
  }

  get newest(): RepairHistoryEntry | undefined {
    return this.undoStack.at(-1)
  }

  /** Records what was painted since the backup was made. */
  record(backup: TileBackup, pasted: Blob | null = null): void {
    backup.dropUnchanged()
    // A pasted region can be applied and undone even when it looks like what it covers.
    if (backup.byteLength === 0 && !pasted) return
    this.loaded.adopt(backup)
    this.undoStack.push({ backup, pasted })
    this.redoStack = []
    while (this.undoStack.length > 1 && this.exceedsCap()) {
      this.undoStack.shift()
      this.hasDroppedEntries = true
    }
  }

  undo(): RepairHistoryEntry | undefined {
    return this.step(this.undoStack, this.redoStack)
  }

  redo(): RepairHistoryEntry | undefined {
    return this.step(this.redoStack, this.undoStack)
  }

  reset(): void {
    this.loaded.restore()
    this.undoStack = []
    this.redoStack = []
    this.hasDroppedEntries = false
  }

  private step(from: RepairHistoryEntry[], to: RepairHistoryEntry[]) {
    const entry = from.pop()
    if (!entry) return undefined
    entry.backup.swap()
    to.push(entry)
    return entry
  }

  private exceedsCap(): boolean {
    const bytes = this.undoStack.reduce((sum, { backup }) => sum + backup.byteLength, 0)
    return this.undoStack.length > MAX_ENTRIES || bytes > this.maxBytes
  }
}
