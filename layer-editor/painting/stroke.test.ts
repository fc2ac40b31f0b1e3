/*
 * Checks with a recording stamp, which draws nothing, where `extendStroke` places dabs along a
 * right-angled path.
 */
import { expect, test } from 'vitest'
import { MemoryRaster } from '../testing/memory-raster'
import type { RasterPoint } from './raster'
import { extendStroke } from './stroke'
import { TileBackup } from './tile-backup'

test('a fast stroke follows each turn of the pointer without a dab for every point', () => {
  const dabs: RasterPoint[] = []
  const stamp = { spacing: 10, paint: (point: RasterPoint) => void dabs.push(point) }
  const backup = new TileBackup(new MemoryRaster(1, 1, 0))
  const stroke = { stamp, backup, lastPoint: { x: 0, y: 0 } }
  const right = Array.from({ length: 20 }, (_, step) => ({ x: step + 1, y: 0 }))
  const down = Array.from({ length: 15 }, (_, step) => ({ x: 20, y: step + 1 }))
  extendStroke(stroke, [...right, ...down])
  // Points closer than 10 to the last dab are skipped, so x 1 to 9 paint nothing. The end at y 15
  // is only 5 away, but is painted as the last of the batch.
  expect(dabs).toEqual([
    { x: 10, y: 0 },
    { x: 20, y: 0 },
    { x: 20, y: 10 },
    { x: 20, y: 15 },
  ])
})
