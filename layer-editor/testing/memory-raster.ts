import type { BoundsRect } from '../../engine/document/records/point'
import type { PixelAccess } from '../painting/raster'

/** Stands in for a 2D context's pixels in Node. A pixel is one number, 0xAABBGGRR. */
export class MemoryRaster implements PixelAccess {
  readonly canvas: { width: number; height: number }
  readonly pixels: Uint32Array

  constructor(width: number, height: number, color: number) {
    this.canvas = { width, height }
    this.pixels = new Uint32Array(width * height).fill(color)
  }

  fill({ x, y, width, height }: BoundsRect, color: number): void {
    for (let row = y; row < y + height; row++) this.row(x, row, width).fill(color)
  }

  getImageData(x: number, y: number, width: number, height: number): ImageData {
    const block = new Uint32Array(width * height)
    for (let row = 0; row < height; row++) block.set(this.row(x, y + row, width), row * width)
    return { width, height, data: new Uint8ClampedArray(block.buffer), colorSpace: 'srgb' }
  }

  putImageData({ width, height, data }: ImageData, x: number, y: number): void {
    const block = new Uint32Array(data.buffer)
    for (let row = 0; row < height; row++) {
      this.row(x, y + row, width).set(block.subarray(row * width, (row + 1) * width))
    }
  }

  private row(x: number, y: number, width: number): Uint32Array {
    const start = y * this.canvas.width + x
    return this.pixels.subarray(start, start + width)
  }
}
