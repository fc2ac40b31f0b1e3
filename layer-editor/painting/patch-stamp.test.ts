/*
 * Paints with the heal and clone stamps on an in-memory raster and compares the set of all its
 * pixel values with a single color. One channel that is off by one in any pixel is therefore
 * enough to fail.
 */
import { expect, test } from 'vitest'
import { MemoryRaster } from '../testing/memory-raster'
import { cloneStamp, healStamp } from './patch-stamp'
import { TileBackup } from './tile-backup'

const SIDE = 100
const BRUSH = 20
const GRAY = 0xff808080
const RED = 0xff0000ff

const stampsOf = (raster: MemoryRaster) => [
  healStamp(raster, BRUSH),
  cloneStamp(raster, BRUSH, { x: 30, y: 0 }),
]

test.each([GRAY, 0xffd7b135, 0xff010203])('repeated dabs keep the flat color %s', (color) => {
  const raster = new MemoryRaster(SIDE, SIDE, color)
  for (const stamp of stampsOf(raster)) {
    // Twenty overlapping dabs, one pixel apart, would add up any rounding error in the blending.
    for (let x = 40; x < 60; x++) stamp.paint({ x, y: 50.3 }, new TileBackup(raster))
  }
  expect(new Set(raster.pixels)).toEqual(new Set([color]))
})

test('healing removes a mark from a translucent area and keeps its opacity', () => {
  const raster = new MemoryRaster(SIDE, SIDE, 0x60808080)
  raster.fill({ x: 47, y: 47, width: 6, height: 6 }, 0x600000ff)
  // The mark's outermost pixel centers are about 3.5 pixels from the middle, within the 5.8 that
  // are copied whole, so one dab suffices.
  healStamp(raster, BRUSH).paint({ x: 50, y: 50 }, new TileBackup(raster))
  expect(new Set(raster.pixels)).toEqual(new Set([0x60808080]))
})

test.each([
  { mark: 'top left corner', x: 0, y: 0, width: 8, height: 8 },
  { mark: 'bottom right corner', x: 92, y: 92, width: 8, height: 8 },
  { mark: 'right edge', x: 99, y: 0, width: 1, height: 100 },
  { mark: 'bottom edge, seen from the left', x: 20, y: 94, width: 80, height: 6 },
])('healing removes a mark at the $mark', ({ mark: _, ...mark }) => {
  const raster = new MemoryRaster(SIDE, SIDE, GRAY)
  raster.fill(mark, RED)
  const stamp = healStamp(raster, BRUSH)
  const steps = Math.max(mark.width, mark.height)
  // One stamp walks from the mark's first corner to the opposite one, keeping its offset until the
  // source disc would leave the raster.
  for (let step = 0; step <= steps; step++) {
    const along = (start: number, length: number) => start + (length * step) / steps
    stamp.paint(
      { x: along(mark.x, mark.width), y: along(mark.y, mark.height) },
      new TileBackup(raster),
    )
  }
  expect(new Set(raster.pixels)).toEqual(new Set([GRAY]))
})
