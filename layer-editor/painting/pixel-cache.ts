import { BYTES_PER_PIXEL, clampToPixels, type PixelAccess } from './raster'
import { readTiles, type Tiles } from './tiles'

/** A raster's pixels during a stroke. Each read of a canvas allocates, which takes longer than a dab. */
export class PixelCache {
  private readonly tiles: Tiles = new Map()

  constructor(private readonly raster: PixelAccess) {}

  /** Fills `block` with the pixels from (x, y) on. Those outside the raster are transparent. */
  read(block: ImageData, x: number, y: number): void {
    block.data.fill(0)
    for (const tile of this.tilesUnder(block, x, y)) {
      copyPixels(tile.pixels, block, tile.x - x, tile.y - y)
    }
  }

  write(block: ImageData, x: number, y: number): void {
    this.raster.putImageData(block, x, y)
    for (const tile of this.tilesUnder(block, x, y)) {
      copyPixels(block, tile.pixels, x - tile.x, y - tile.y)
    }
  }

  private tilesUnder({ width, height }: ImageData, x: number, y: number) {
    return readTiles(this.tiles, this.raster, { x, y, width, height })
  }
}

/** Copies `source` into `target` at an offset, dropping what falls outside. */
function copyPixels(source: ImageData, target: ImageData, x: number, y: number): void {
  const overlap = clampToPixels({ x, y, width: source.width, height: source.height }, target)
  if (!overlap) return
  for (let row = overlap.y; row < overlap.y + overlap.height; row++) {
    const from = ((row - y) * source.width + overlap.x - x) * BYTES_PER_PIXEL
    const to = (row * target.width + overlap.x) * BYTES_PER_PIXEL
    target.data.set(source.data.subarray(from, from + overlap.width * BYTES_PER_PIXEL), to)
  }
}
