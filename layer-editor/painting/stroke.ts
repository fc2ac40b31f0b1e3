import type { BrushSettings, RepairTool } from './brush'
import { findHealSource } from './heal-source'
import type { Raster, RasterPoint } from './raster'
import { cloneStamp, eraserStamp, pencilStamp, type Stamp } from './stamps'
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

/** Paints evenly spaced dabs from the last point to this one. */
export function extendStroke(stroke: Stroke, point: RasterPoint): void {
  const { stamp, backup, lastPoint } = stroke
  const [dx, dy] = [point.x - lastPoint.x, point.y - lastPoint.y]
  const count = Math.max(1, Math.ceil(Math.hypot(dx, dy) / stamp.spacing))
  for (let step = 1; step <= count; step++) {
    const share = step / count
    stamp.paint({ x: lastPoint.x + dx * share, y: lastPoint.y + dy * share }, backup)
  }
  stroke.lastPoint = point
}

function stampFor(raster: Raster, start: RasterPoint, options: StrokeOptions): Stamp | null {
  const { tool, patchSize, samplePoint } = options
  if (tool === 'pencil') return pencilStamp(raster, options.pencilSize, options.pencilColor)
  if (tool === 'eraser') return eraserStamp(raster, options.eraserSize)
  const source = tool === 'heal' ? findHealSource(raster, start, patchSize / 2) : samplePoint
  return source && cloneStamp(raster, patchSize, { x: source.x - start.x, y: source.y - start.y })
}
