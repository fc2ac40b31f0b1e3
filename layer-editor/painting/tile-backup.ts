import type { BoundsRect } from '../../engine/document/records/point'
import { clampToPixels, type PixelAccess, readPixels } from './raster'

const TILE_SIZE = 64

interface Tile extends BoundsRect {
  pixels: ImageData
}

/** The earlier pixels of a raster. Only tiles that are painted on are read, and each only once. */
export class TileBackup {
  private readonly tiles = new Map<number, Tile>()

  constructor(private readonly raster: PixelAccess) {}

  get byteLength(): number {
    let bytes = 0
    for (const { pixels } of this.tiles.values()) bytes += pixels.data.byteLength
    return bytes
  }

  /** Call before painting in the rectangle. */
  keep(rect: BoundsRect): void {
    const box = clampToPixels(rect, this.raster.canvas)
    if (!box) return
    for (let y = box.y - (box.y % TILE_SIZE); y < box.y + box.height; y += TILE_SIZE) {
      for (let x = box.x - (box.x % TILE_SIZE); x < box.x + box.width; x += TILE_SIZE) {
        this.keepTile(x, y)
      }
    }
  }

  dropUnchanged(): void {
    for (const [key, tile] of this.tiles) {
      const [kept, current] = [tile.pixels, readPixels(this.raster, tile)].map(
        ({ data }) => new Uint32Array(data.buffer),
      )
      if (kept!.every((pixel, index) => pixel === current![index])) this.tiles.delete(key)
    }
  }

  /** Takes over the tiles of a later backup that this one lacks. */
  adopt(later: TileBackup): void {
    for (const [key, tile] of later.tiles) {
      if (!this.tiles.has(key)) this.tiles.set(key, tile)
    }
  }

  restore(): void {
    for (const { x, y, pixels } of this.tiles.values()) this.raster.putImageData(pixels, x, y)
  }

  /** Restores the kept pixels and keeps those that they replace. */
  swap(): void {
    for (const [key, tile] of this.tiles) {
      // The tile's record may be shared with the backup that adopted it.
      this.tiles.set(key, { ...tile, pixels: readPixels(this.raster, tile) })
      this.raster.putImageData(tile.pixels, tile.x, tile.y)
    }
  }

  private keepTile(x: number, y: number): void {
    const { width, height } = this.raster.canvas
    const key = y * width + x
    if (this.tiles.has(key)) return
    const bounds = {
      x,
      y,
      width: Math.min(TILE_SIZE, width - x),
      height: Math.min(TILE_SIZE, height - y),
    }
    this.tiles.set(key, { ...bounds, pixels: readPixels(this.raster, bounds) })
  }
}
