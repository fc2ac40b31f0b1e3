import { addPoints, subtractPoints } from '../../engine/document/geometry/vector-math'
import { clamp } from '../../engine/document/records/clamp'
import { containsDisc, findHealSource } from './heal-source'
import {
  BYTES_PER_PIXEL,
  clampToPixels,
  type PixelAccess,
  type RasterPoint,
  readPixels,
} from './raster'
import type { Stamp } from './stamps'

/** The share of a patch's radius that is copied whole; the rest fades out. */
const HARDNESS = 0.58

/** Copies the pixels that are `offset` away. */
export function cloneStamp(raster: PixelAccess, size: number, offset: RasterPoint): Stamp {
  return patchStamp(raster, size, blendOver, () => offset)
}

/** Copies the colors of a nearby spot that looks like the surroundings, but not its opacity. */
export function healStamp(raster: PixelAccess, size: number): Stamp {
  let offset: RasterPoint | null = null
  return patchStamp(raster, size, blendColor, (point) => {
    // Near an edge the source may leave the raster, where there is nothing to copy.
    if (!offset || !containsDisc(raster.canvas, addPoints(point, offset), size / 2)) {
      offset = subtractPoints(findHealSource(raster, point, size / 2), point)
    }
    return offset
  })
}

function patchStamp(
  raster: PixelAccess,
  size: number,
  blend: PixelBlend,
  offsetAt: (point: RasterPoint) => RasterPoint,
): Stamp {
  const side = Math.round(size)
  const mask = softDisc(side)
  return {
    spacing: Math.max(1, size * 0.18),
    paint(point, backup) {
      const left = Math.round(point.x - side / 2)
      const top = Math.round(point.y - side / 2)
      const visible = clampToPixels({ x: left, y: top, width: side, height: side }, raster.canvas)
      if (!visible) return
      const offset = offsetAt(point)
      const [dx, dy] = [Math.round(offset.x), Math.round(offset.y)]
      const copied = { ...visible, x: visible.x + dx, y: visible.y + dy }
      const from = clampToPixels(copied, raster.canvas)
      if (!from) return
      const to = { ...from, x: from.x - dx, y: from.y - dy }
      backup.keep(to)
      const source = readPixels(raster, from)
      const target = readPixels(raster, to)
      for (let row = 0; row < to.height; row++) {
        const maskRow = (to.y - top + row) * side + to.x - left
        for (let column = 0; column < to.width; column++) {
          const share = mask[maskRow + column]!
          const at = (row * to.width + column) * BYTES_PER_PIXEL
          if (share > 0 && source.data[at + 3]! > 0) blend(target.data, source.data, at, share)
        }
      }
      raster.putImageData(target, to.x, to.y)
    },
  }
}

/** Blends a share of the source's pixel at an index into the target's. */
type PixelBlend = (
  target: Uint8ClampedArray,
  source: Uint8ClampedArray,
  at: number,
  share: number,
) => void

// The canvas API would round each premultiplied channel down, which darkens flat colors.
const blendOver: PixelBlend = (target, source, at, share) => {
  const added = source[at + 3]! * share
  const alpha = added + target[at + 3]! * (1 - added / 255)
  mixColor(target, source, at, added / alpha)
  target[at + 3] = alpha
}

const blendColor: PixelBlend = (target, source, at, share) => {
  const added = source[at + 3]! * share
  mixColor(target, source, at, added / (added + target[at + 3]! * (1 - share)))
}

function mixColor(
  target: Uint8ClampedArray,
  source: Uint8ClampedArray,
  at: number,
  share: number,
): void {
  for (let channel = at; channel < at + 3; channel++) {
    target[channel]! += (source[channel]! - target[channel]!) * share
  }
}

/** How much of each pixel is copied, row by row. */
function softDisc(side: number): Float32Array {
  const radius = side / 2
  return Float32Array.from({ length: side * side }, (_, index) => {
    const x = (index % side) + 0.5 - radius
    const y = Math.floor(index / side) + 0.5 - radius
    return clamp((1 - Math.hypot(x, y) / radius) / (1 - HARDNESS), 0, 1)
  })
}
