import type { BoundsRect } from '../../engine/document/records/point'
import { clampToPixels, type PixelAccess, readPixels } from './raster'

const TILE_SIZE = 64

/** A square of a raster, with its pixels at some moment. */
interface Tile extends BoundsRect {
  pixels: ImageData
}

/** By their position in the raster. */
export type Tiles = Map<number, Tile>

/** Returns the tiles under a rectangle, and reads those that are not in `tiles` yet. */
export function readTiles(tiles: Tiles, raster: PixelAccess, rect: BoundsRect): Tile[] {
  const box = clampToPixels(rect, raster.canvas)
  const found: Tile[] = []
  if (!box) return found
  for (let y = box.y - (box.y % TILE_SIZE); y < box.y + box.height; y += TILE_SIZE) {
    for (let x = box.x - (box.x % TILE_SIZE); x < box.x + box.width; x += TILE_SIZE) {
      found.push(readTile(tiles, raster, x, y))
    }
  }
  return found
}

function readTile(tiles: Tiles, raster: PixelAccess, x: number, y: number): Tile {
  const key = y * raster.canvas.width + x
  const known = tiles.get(key)
  if (known) return known
  const width = Math.min(TILE_SIZE, raster.canvas.width - x)
  const height = Math.min(TILE_SIZE, raster.canvas.height - y)
  const bounds = { x, y, width, height }
  const tile = { ...bounds, pixels: readPixels(raster, bounds) }
  tiles.set(key, tile)
  return tile
}
