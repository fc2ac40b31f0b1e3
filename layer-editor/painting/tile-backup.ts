import type { BoundsRect } from '../../engine/document/records/point'
import { type PixelAccess, readPixels } from './raster'
import { readTiles, type Tiles } from './tiles'

/** The earlier pixels of a raster. Only tiles that are painted on are read, and each only once. */
export class TileBackup {
  private readonly tiles: Tiles = new Map()

  constructor(private readonly raster: PixelAccess) {}

  get byteLength(): number {
    let bytes = 0
    for (const { pixels } of this.tiles.values()) bytes += pixels.data.byteLength
    return bytes
  }

  /** Call before painting in the rectangle. */
  keep(rect: BoundsRect): void {
    readTiles(this.tiles, this.raster, rect)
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
}
