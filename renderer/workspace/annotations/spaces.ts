import { clamp } from '../../ui/clamp'

// The editor's three coordinate spaces. The `space` tags exist only for the compiler, so that a
// point cannot be passed where another space is expected.

export interface Size {
  readonly width: number
  readonly height: number
}

/** CSS pixels from the viewport's top-left corner. */
export interface ViewportPoint {
  readonly x: number
  readonly y: number
  readonly space?: 'viewport'
}

/** Pixels of the image at its natural size. */
export interface PixelPoint {
  readonly x: number
  readonly y: number
  readonly space?: 'pixels'
}

/** Fractions of the image's width and height; outside 0..1 for points off the image. */
export interface ImagePoint {
  readonly x: number
  readonly y: number
  readonly space?: 'image'
}

/** Like `clamp`, but a value that is not finite gives `min`. */
export function clampToRange(value: number, min = 0, max = 1): number {
  return Number.isFinite(value) ? clamp(value, min, max) : min
}
