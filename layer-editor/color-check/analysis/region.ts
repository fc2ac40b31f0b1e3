import type { BoundsRect, Size } from '../../../engine/document/records/point'
import { type LabColors, type Rgb8, writeLab } from './oklab'

/** The pixels are 8-bit sRGB, row by row, as in `ImageData`. */
export interface RgbaImage extends Size {
  data: Uint8Array | Uint8ClampedArray
}

/** A text's box with a ring of background around it. Pixels are named by row-major index. */
export interface Region {
  box: Size
  pixelCount: number
  rgba: Uint8Array
  lab: LabColors
  /** The box's pixels, row by row, so that a mask over the box can be mapped to them. */
  boxPixels: Uint32Array
  ringPixels: Uint32Array
}

const MIN_BOX_SIDE = 5
const MAX_BOX_AREA = 300_000
const RING_WIDTH = 3
const MIN_OPAQUE_ALPHA = 250

export function isSupportedBoxSize({ width, height }: Size): boolean {
  return width >= MIN_BOX_SIDE && height >= MIN_BOX_SIDE && width * height <= MAX_BOX_AREA
}

/** The box in whole pixels, within the image. */
export function clipBox(image: Size, box: BoundsRect): BoundsRect {
  const x = Math.max(0, Math.floor(box.x))
  const y = Math.max(0, Math.floor(box.y))
  return {
    x,
    y,
    width: Math.min(image.width - x, Math.ceil(box.width)),
    height: Math.min(image.height - y, Math.ceil(box.height)),
  }
}

/** `box` comes from `clipBox`. The ring ends at the image's edges. */
export function cropRegion(image: RgbaImage, box: BoundsRect): Region {
  const left = Math.max(0, box.x - RING_WIDTH)
  const top = Math.max(0, box.y - RING_WIDTH)
  const right = Math.min(image.width, box.x + box.width + RING_WIDTH)
  const bottom = Math.min(image.height, box.y + box.height + RING_WIDTH)
  const pixelCount = (right - left) * (bottom - top)
  const rgba = new Uint8Array(pixelCount * 4)
  const lab = new Float64Array(pixelCount * 3)
  const boxPixels = new Uint32Array(box.width * box.height)
  const ringPixels = new Uint32Array(pixelCount - boxPixels.length)

  let pixel = 0
  let insideCount = 0
  for (let y = top; y < bottom; y++) {
    const rowStart = y * image.width
    rgba.set(image.data.subarray((rowStart + left) * 4, (rowStart + right) * 4), pixel * 4)
    for (let x = left; x < right; x++, pixel++) {
      writeLab(lab, pixel, rgba[pixel * 4]!, rgba[pixel * 4 + 1]!, rgba[pixel * 4 + 2]!)
      const isInside = x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height
      if (isInside) boxPixels[insideCount++] = pixel
      else ringPixels[pixel - insideCount] = pixel
    }
  }
  return { box, pixelCount, rgba, lab, boxPixels, ringPixels }
}

export function isOpaque({ rgba }: Region): boolean {
  for (let alpha = 3; alpha < rgba.length; alpha += 4) {
    if (rgba[alpha]! < MIN_OPAQUE_ALPHA) return false
  }
  return true
}

export function pixelColor({ rgba }: Region, pixel: number): Rgb8 {
  return [rgba[pixel * 4]!, rgba[pixel * 4 + 1]!, rgba[pixel * 4 + 2]!]
}
