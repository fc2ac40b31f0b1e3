/*
 * Builds the round pencil and eraser dabs, which differ only in colour and composite operation. A
 * stamp saves the tiles it is about to touch in the caller's backup, then fills a disc.
 */
import type { Raster, RasterPoint } from './raster'
import type { TileBackup } from './tile-backup'

/** One dab of a brush. */
export interface Stamp {
  /** The largest distance between two dabs of a stroke. */
  spacing: number
  paint(point: RasterPoint, backup: TileBackup): void
}

export function pencilStamp(raster: Raster, size: number, color: string): Stamp {
  return discStamp(raster, size, color, 'source-over')
}

/**
 * Destination-out removes pixels by the fill's alpha, so black matters only for being opaque.
 */
export function eraserStamp(raster: Raster, size: number): Stamp {
  return discStamp(raster, size, 'black', 'destination-out')
}

function discStamp(
  raster: Raster,
  size: number,
  color: string,
  operation: GlobalCompositeOperation,
): Stamp {
  const radius = Math.max(0.5, size / 2)
  // Antialiasing reaches beyond the radius.
  const reach = radius + 1
  // Size 50 gives a spacing of 6; size 5 would give 0.6 and is raised to 1.
  return {
    spacing: Math.max(1, size * 0.12),
    paint({ x, y }, backup) {
      backup.keep({ x: x - reach, y: y - reach, width: 2 * reach, height: 2 * reach })
      raster.save()
      raster.globalCompositeOperation = operation
      raster.fillStyle = color
      raster.beginPath()
      raster.arc(x, y, radius, 0, 2 * Math.PI)
      raster.fill()
      raster.restore()
    },
  }
}
