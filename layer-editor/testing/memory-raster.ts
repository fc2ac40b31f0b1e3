/*
 * Keeps an image in memory as one flat array, row after row, and offers the canvas-style calls to
 * read and write blocks of it. Filling, reading and writing share one generator, which clips the
 * rectangle and pairs array spans with block offsets.
 */
import type { BoundsRect } from '../../engine/document/records/point'
import { clampToPixels, type PixelAccess } from '../painting/raster'

/** Stands in for a 2D context's pixels in Node. A pixel is one number, 0xAABBGGRR. */
export class MemoryRaster implements PixelAccess {
  readonly canvas: { width: number; height: number }
  readonly pixels: Uint32Array

  constructor(width: number, height: number, color: number) {
    this.canvas = { width, height }
    this.pixels = new Uint32Array(width * height).fill(color)
  }

  fill(rect: BoundsRect, color: number): void {
    for (const { start, end } of this.rowsInside(rect)) this.pixels.fill(color, start, end)
  }

  getImageData(x: number, y: number, width: number, height: number): ImageData {
    // Starts as zeros, so parts of the rectangle outside the canvas read as transparent black. The
    // block is a copy: edits reach the raster only through `putImageData`.
    const block = new Uint32Array(width * height)
    for (const { start, end, offset } of this.rowsInside({ x, y, width, height })) {
      block.set(this.pixels.subarray(start, end), offset)
    }
    return { width, height, data: new Uint8ClampedArray(block.buffer), colorSpace: 'srgb' }
  }

  putImageData({ width, height, data }: ImageData, x: number, y: number): void {
    // Views the entire buffer, so `data` must start at its first byte.
    const block = new Uint32Array(data.buffer)
    for (const { start, end, offset } of this.rowsInside({ x, y, width, height })) {
      this.pixels.set(block.subarray(offset, offset + end - start), start)
    }
  }

  /** The pixels of a rectangle's rows, and where each row starts in the rectangle. */
  private *rowsInside(rect: BoundsRect) {
    const inside = clampToPixels(rect, this.canvas)
    if (!inside) return
    for (let y = inside.y; y < inside.y + inside.height; y++) {
      const start = y * this.canvas.width + inside.x
      // If a 5-wide rectangle at x = -2 is clipped to x = 0, its first row has offset 2, skipping
      // the two cut pixels.
      const offset = (y - rect.y) * rect.width + inside.x - rect.x
      yield { start, end: start + inside.width, offset }
    }
  }
}
