/*
 * Turns pointer positions into dabs. `startStroke` picks a stamp for the tool, paints once and
 * returns the stroke; `extendStroke` then continues it for each batch of points. The stamp and one
 * backup are shared by the whole stroke, so the backup holds the pixels from before its first dab.
 */
import { distanceBetween, subtractPoints } from '../../engine/document/geometry/vector-math'
import type { BrushSettings, RepairTool } from './brush'
import { cloneStamp, healStamp } from './patch-stamp'
import type { Raster, RasterPoint } from './raster'
import { eraserStamp, pencilStamp, type Stamp } from './stamps'
import { TileBackup } from './tile-backup'

export interface Stroke {
  readonly stamp: Stamp
  readonly backup: TileBackup
  lastPoint: RasterPoint
}

export interface StrokeOptions extends BrushSettings {
  tool: RepairTool
  samplePoint: RasterPoint | null
}

/** Paints the first dab. Null when the tool has nothing to paint with. */
export function startStroke(
  raster: Raster,
  point: RasterPoint,
  options: StrokeOptions,
): Stroke | null {
  const stamp = stampFor(raster, point, options)
  if (!stamp) return null
  const backup = new TileBackup(raster)
  stamp.paint(point, backup)
  return { stamp, backup, lastPoint: point }
}

/** Paints evenly spaced dabs from the last point through these ones. */
export function extendStroke(stroke: Stroke, points: readonly RasterPoint[]): void {
  const { stamp, backup } = stroke
  for (const [index, point] of points.entries()) {
    const { lastPoint } = stroke
    const distance = distanceBetween(lastPoint, point)
    // A dab for each of a fast pointer's points would take longer than a frame.
    if (distance < stamp.spacing && index < points.length - 1) continue
    // A distance of 25 with spacing 10 gives 3 dabs about 8.3 apart, the last on the point itself.
    // The minimum of 1 still paints a final point that has not moved, and avoids dividing by zero.
    const count = Math.max(1, Math.ceil(distance / stamp.spacing))
    for (let step = 1; step <= count; step++) {
      const share = step / count
      const x = lastPoint.x + (point.x - lastPoint.x) * share
      const y = lastPoint.y + (point.y - lastPoint.y) * share
      stamp.paint({ x, y }, backup)
    }
    // Skipped points leave this unchanged, so slow movement adds up until it reaches the spacing.
    stroke.lastPoint = point
  }
}

function stampFor(raster: Raster, start: RasterPoint, options: StrokeOptions): Stamp | null {
  const { tool, patchSize, samplePoint } = options
  if (tool === 'pencil') return pencilStamp(raster, options.pencilSize, options.pencilColor)
  if (tool === 'eraser') return eraserStamp(raster, options.eraserSize)
  if (tool === 'heal') return healStamp(raster, patchSize)
  // The offset is taken once, from the stroke's start, so it stays the same for every dab. Without
  // a sample point this is null and no stroke starts.
  return samplePoint && cloneStamp(raster, patchSize, subtractPoints(samplePoint, start))
}
