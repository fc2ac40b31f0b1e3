import { clamp } from '../../engine/document/records/clamp'
import type { BoundsRect, Point, Size } from '../../engine/document/records/point'

/** A point in the pixels of the document's canvas. It may be fractional, or lie outside. */
export type RasterPoint = Point & { readonly space?: 'raster' }

export type Raster = CanvasRenderingContext2D

/** The part of a raster that history and the heal brush need. */
export interface PixelAccess {
  readonly canvas: Size
  getImageData(x: number, y: number, width: number, height: number): ImageData
  putImageData(pixels: ImageData, x: number, y: number): void
}

export const BYTES_PER_PIXEL = 4

export function createRaster({ width, height }: Size): Raster | null {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  return canvas.getContext('2d', { willReadFrequently: true })
}

/** Frees the pixels now; the garbage collector doesn't know how large they are. */
export function releaseRaster({ canvas }: Raster): void {
  canvas.width = 0
  canvas.height = 0
}

export function readPixels(raster: PixelAccess, { x, y, width, height }: BoundsRect): ImageData {
  return raster.getImageData(x, y, width, height)
}

export function isSameSize(a: Size, b: Size): boolean {
  return a.width === b.width && a.height === b.height
}

/** The whole pixels of the raster that a rectangle touches; null when there are none. */
export function clampToPixels(rect: BoundsRect, size: Size): BoundsRect | null {
  const x = clamp(Math.floor(rect.x), 0, size.width)
  const y = clamp(Math.floor(rect.y), 0, size.height)
  const width = Math.min(size.width, Math.ceil(rect.x + rect.width)) - x
  const height = Math.min(size.height, Math.ceil(rect.y + rect.height)) - y
  return width > 0 && height > 0 ? { x, y, width, height } : null
}

/** Maps a pointer by the element that shows the raster. Null while that element has no size. */
export function toRasterPoint(
  { clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>,
  element: BoundsRect,
  { width, height }: Size,
): RasterPoint | null {
  if (element.width === 0 || element.height === 0) return null
  return {
    x: ((clientX - element.x) / element.width) * width,
    y: ((clientY - element.y) / element.height) * height,
  }
}

export function clampToRaster({ x, y }: RasterPoint, { width, height }: Size): RasterPoint {
  return { x: clamp(x, 0, width), y: clamp(y, 0, height) }
}
