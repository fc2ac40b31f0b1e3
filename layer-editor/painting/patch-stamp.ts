import { addPoints, subtractPoints } from '../../engine/document/geometry/vector-math'
import { clamp } from '../../engine/document/records/clamp'
import { containsDisc, findHealSource } from './heal-source'
import { PixelCache } from './pixel-cache'
import { BYTES_PER_PIXEL, clampToPixels, type PixelAccess, type RasterPoint } from './raster'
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
  const pixels = new PixelCache(raster)
  // Every dab reuses these two.
  const source = raster.getImageData(0, 0, side, side)
  const target = raster.getImageData(0, 0, side, side)
  return {
    spacing: Math.max(1, size * 0.18),
    paint(point, backup) {
      const x = Math.round(point.x - side / 2)
      const y = Math.round(point.y - side / 2)
      const dab = { x, y, width: side, height: side }
      if (!clampToPixels(dab, raster.canvas)) return
      const offset = offsetAt(point)
      backup.keep(dab)
      pixels.read(source, x + Math.round(offset.x), y + Math.round(offset.y))
      pixels.read(target, x, y)
      for (let index = 0; index < mask.length; index++) {
        const share = mask[index]!
        const at = index * BYTES_PER_PIXEL
        if (share > 0 && source.data[at + 3]! > 0) blend(target.data, source.data, at, share)
      }
      pixels.write(target, x, y)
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
  const mask = new Float32Array(side * side)
  for (let index = 0; index < mask.length; index++) {
    const x = (index % side) + 0.5 - radius
    const y = Math.floor(index / side) + 0.5 - radius
    // Math.hypot takes several times as long, and a stroke can't start before.
    const distance = Math.sqrt(x * x + y * y) / radius
    mask[index] = clamp((1 - distance) / (1 - HARDNESS), 0, 1)
  }
  return mask
}
