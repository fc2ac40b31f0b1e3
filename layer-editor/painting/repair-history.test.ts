/*
 * Exercises undo, redo, reset and eviction on an in-memory raster. Each test gets its raster and
 * history from `setUp`, whose `paint` runs one whole stroke: back up, fill, then record. The tests
 * check the pixels, the status or the number of undo steps left.
 */
import { expect, test } from 'vitest'
import type { BoundsRect } from '../../engine/document/records/point'
import { MemoryRaster } from '../testing/memory-raster'
import { defaultPatchSize } from './brush'
import { MAX_BYTES, RepairHistory } from './repair-history'
import { TileBackup } from './tile-backup'

const LOADED = 0xff808080
const square = (x: number, y: number, side: number) => ({ x, y, width: side, height: side })

function setUp(raster = new MemoryRaster(300, 200, LOADED), maxBytes?: number) {
  const history = new RepairHistory(raster, maxBytes)
  let color = 0
  function paint(...dabs: BoundsRect[]): void {
    const backup = new TileBackup(raster)
    for (const dab of dabs) {
      // The tiles must be read before the fill, or the backup would hold the new paint and undo
      // would restore nothing.
      backup.keep(dab)
      raster.fill(dab, ++color)
    }
    history.record(backup)
  }
  function undoAll(): number {
    let count = 0
    while (history.undo()) count++
    return count
  }
  const isAsLoaded = () => raster.pixels.every((pixel) => pixel === LOADED)
  return { raster, history, paint, undoAll, isAsLoaded }
}

test('overlapping dabs across tiles undo and redo exactly, as one step', () => {
  const { raster, history, paint, isAsLoaded } = setUp()
  paint(square(100, 100, 40), square(120, 110, 40), square(280, 180, 20))
  const painted = raster.pixels.join()
  history.undo()
  expect(isAsLoaded()).toBe(true)
  expect(history.status).toEqual({ dirty: false, canUndo: false, canRedo: true })
  history.redo()
  expect(raster.pixels.join()).toBe(painted)

  history.undo()
  paint(square(0, 0, 1))
  expect(history.status.canRedo).toBe(false)
})

test('a stroke dropped from the history keeps the raster dirty until it is reset', () => {
  const { history, paint, undoAll, isAsLoaded } = setUp()
  // The 25th stroke exceeds the cap of 24 entries and evicts the first, whose paint at x 0 to 9 no
  // later stroke covers.
  for (let stroke = 0; stroke < 25; stroke++) paint(square(stroke * 10, 120, 20))
  expect(undoAll()).toBe(24)
  expect(history.status).toMatchObject({ dirty: true, canUndo: false })
  history.reset()
  expect(isAsLoaded()).toBe(true)
  expect(history.status).toEqual({ dirty: false, canUndo: false, canRedo: false })
})

test('a stroke that changes no pixel is no undo step, but a paste is', () => {
  const { raster, history } = setUp()
  const unchanged = new TileBackup(raster)
  unchanged.keep(square(0, 0, 10))
  history.record(unchanged)
  expect(history.status.dirty).toBe(false)
  // The first `record` has already emptied this backup, so only the blob makes it an entry.
  history.record(unchanged, new Blob())
  expect(history.status.dirty).toBe(true)
})

test('the memory for twenty strokes across a large image is enough', () => {
  const size = { width: 4096, height: 4096 }
  const side = defaultPatchSize(size)
  const dabs = Array.from({ length: 40 }, (_, step) => square(step * 100, step * 100, side))
  const { paint, undoAll } = setUp(new MemoryRaster(4096, 4096, LOADED), MAX_BYTES / 10)
  for (let stroke = 0; stroke < 3; stroke++) paint(...dabs)
  // Two strokes fit in a tenth of the budget, so twenty fit in all of it; here the third evicts
  // the first.
  expect(undoAll()).toBe(2)
})

test('a cap on bytes evicts the oldest strokes, but never the newest', () => {
  const tileBytes = 64 * 64 * 4
  const { paint, undoAll } = setUp(undefined, 2 * tileBytes)
  // Each dab costs one tile, so the third stroke makes three against a cap of two.
  for (let stroke = 0; stroke < 3; stroke++) paint(square(0, 0, 1))
  expect(undoAll()).toBe(2)
  paint(square(0, 0, 200))
  // The square touches 16 tiles, far over the cap, yet eviction stops at one entry.
  expect(undoAll()).toBe(1)
})
