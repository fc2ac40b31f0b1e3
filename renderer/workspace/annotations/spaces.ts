// The three spaces of the editor. The tags exist for the compiler alone: a point of one space
// cannot be passed where another is meant.

export interface Size {
  readonly width: number
  readonly height: number
}

/** CSS pixels from the viewport's top left corner. */
export interface ViewportPoint {
  readonly x: number
  readonly y: number
  readonly space?: 'viewport'
}

/** Pixels of the image in its natural size. */
export interface PixelPoint {
  readonly x: number
  readonly y: number
  readonly space?: 'pixels'
}

/** Fractions of the image's width and height; below 0 or above 1 beside the image. */
export interface ImagePoint {
  readonly x: number
  readonly y: number
  readonly space?: 'image'
}

/** The value within the range; what is no finite number counts as the smallest. */
export function clampToRange(value: number, min = 0, max = 1): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : min
}
