import { createRaster, type Raster, type RasterPoint } from './raster'
import type { TileBackup } from './tile-backup'

/** One dab of a brush. */
export interface Stamp {
  /** The largest distance between two dabs of a stroke. */
  spacing: number
  paint(point: RasterPoint, backup: TileBackup): void
}

/** The share of a clone stamp's radius that is opaque; the rest fades out. */
const CLONE_HARDNESS = 0.58

export function pencilStamp(raster: Raster, size: number, color: string): Stamp {
  return discStamp(raster, size, color, 'source-over')
}

export function eraserStamp(raster: Raster, size: number): Stamp {
  return discStamp(raster, size, 'black', 'destination-out')
}

/** Copies a soft disc from `offset` away. Null when no scratch raster can be made. */
export function cloneStamp(raster: Raster, size: number, offset: RasterPoint): Stamp | null {
  const radius = Math.max(2, size / 2)
  const side = Math.round(2 * radius)
  const scratch = createRaster({ width: side, height: side })
  if (!scratch) return null
  const mask = scratch.createRadialGradient(radius, radius, 0, radius, radius, radius)
  mask.addColorStop(CLONE_HARDNESS, 'black')
  mask.addColorStop(1, 'transparent')
  scratch.fillStyle = mask
  scratch.globalCompositeOperation = 'destination-in'

  const { width, height } = raster.canvas
  const corner = (center: number, length: number) =>
    Math.round(Math.max(0, Math.min(length - side, center - radius)))
  return {
    spacing: Math.max(1, size * 0.18),
    paint(point, backup) {
      const [sourceX, sourceY] = [
        corner(point.x + offset.x, width),
        corner(point.y + offset.y, height),
      ]
      // drawImage(raster) would take a snapshot, and the next write would copy the whole raster.
      scratch.putImageData(raster.getImageData(sourceX, sourceY, side, side), 0, 0)
      scratch.fillRect(0, 0, side, side)
      const [x, y] = [corner(point.x, width), corner(point.y, height)]
      backup.keep({ x, y, width: side, height: side })
      raster.drawImage(scratch.canvas, x, y)
    },
  }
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
