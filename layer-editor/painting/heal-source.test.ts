/*
 * Checks the choice of a heal source on small in-memory rasters, and the brush sizes derived from
 * an image's size. The brush radius is 10 throughout, which puts the candidates 28 pixels away.
 */
import { expect, test } from 'vitest'
import { MemoryRaster } from '../testing/memory-raster'
import { defaultPatchSize, maxBrushSize } from './brush'
import { findHealSource } from './heal-source'

const GRAY = 0xff808080
const RED = 0xff0000ff

test('the source matches what surrounds the brush, not the blemish under it', () => {
  const raster = new MemoryRaster(200, 200, GRAY)
  raster.fill({ x: 93, y: 93, width: 14, height: 14 }, RED)
  // All candidates are equally gray, so the first direction, to the right, wins.
  expect(findHealSource(raster, { x: 100, y: 100 }, 10)).toEqual({ x: 128, y: 100 })
  raster.fill({ x: 120, y: 0, width: 80, height: 200 }, RED)
  // Erased pixels count as white, not as their hidden color.
  raster.fill({ x: 0, y: 0, width: 80, height: 200 }, GRAY & 0xffffff)
  // Now the right is red and the left counts as white, so the next direction, down, wins.
  expect(findHealSource(raster, { x: 100, y: 100 }, 10)).toEqual({ x: 100, y: 128 })
})

// At a side of 45 only the diagonal fits: 2 + 0.707 × 28 ≈ 21.8.
test.each([
  { side: 200, point: { x: 195, y: 15 }, source: { x: 167, y: 15 } },
  { side: 45, point: { x: 2, y: 2 }, source: { x: expect.closeTo(21.8), y: expect.closeTo(21.8) } },
  // No candidate fits.
  { side: 30, point: { x: 2, y: 2 }, source: { x: 20, y: 10 } },
  { side: 30, point: { x: 28, y: 28 }, source: { x: 10, y: 20 } },
])('the source for $point stays inside a raster of $side', ({ side, point, source }) => {
  expect(findHealSource(new MemoryRaster(side, side, GRAY), point, 10)).toEqual(source)
})

// For a side of 9000 the default would be 405, but the largest brush caps it at 320.
test.each([
  { width: 30, height: 30, sizes: [16, 24] },
  { width: 4000, height: 3000, sizes: [135, 320] },
  { width: 9000, height: 9000, sizes: [320, 320] },
])('default and largest brush on $width × $height', ({ sizes, ...size }) => {
  expect([defaultPatchSize(size), maxBrushSize(size)]).toEqual(sizes)
})
