import { expect, test } from 'vitest'
import type { BoundsRect } from '../../engine/document/records/point'
import { MemoryRaster } from '../testing/memory-raster'
import { RepairHistory } from './repair-history'
import { TileBackup } from './tile-backup'

const LOADED = 0xff808080
const square = (x: number, y: number, side: number) => ({ x, y, width: side, height: side })

function setUp(maxBytes?: number) {
  const raster = new MemoryRaster(300, 200, LOADED)
  const history = new RepairHistory(raster, maxBytes)
  let color = 0
  function paint(...dabs: BoundsRect[]): void {
    const backup = new TileBackup(raster)
    for (const dab of dabs) {
      backup.keep(dab)
      raster.fill(dab, ++color)
    }
    history.record('brush', backup)
  }
  function undoAll(): number {
    let count = 0
    while (history.undo()) count++
    return count
  }
  const isAsLoaded = () => raster.pixels.every((pixel) => pixel === LOADED)
  return { raster, history, paint, undoAll, isAsLoaded }
}

test('overlapping dabs across tiles become one patch that undoes and redoes exactly', () => {
  const { raster, history, paint, isAsLoaded } = setUp()
  paint(square(100, 100, 40), square(120, 110, 40), square(280, 180, 20))
  const painted = raster.pixels.join()
  expect(history.undo()?.patch).toMatchObject({
    x: 100,
    y: 100,
    after: { width: 200, height: 100 },
  })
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
  for (let stroke = 0; stroke < 25; stroke++) paint(square(stroke * 10, 120, 20))
  expect(undoAll()).toBe(24)
  expect(history.status).toMatchObject({ dirty: true, canUndo: false })
  history.reset()
  expect(isAsLoaded()).toBe(true)
  expect(history.status).toEqual({ dirty: false, canUndo: false, canRedo: false })
})

test.each([
  { sides: [10, 10], kept: 2 },
  { sides: [10, 10, 1], kept: 2 },
  { sides: [10, 10, 100], kept: 1 },
])('a cap of 1600 bytes keeps $kept of the strokes $sides', ({ sides, kept }) => {
  const { paint, undoAll } = setUp(1600)
  for (const side of sides) paint(square(0, 0, side))
  expect(undoAll()).toBe(kept)
})
