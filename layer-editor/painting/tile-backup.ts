import { boundsOfRects } from '../../engine/document/geometry/bounds'
import type { BoundsRect } from '../../engine/document/records/point'
import { BYTES_PER_PIXEL, clampToPixels, type PixelAccess, readPixels } from './raster'

const TILE_SIZE = 128

/** The pixels of a raster rectangle before and after an edit. */
export interface RepairPatch {
  x: number
  y: number
  before: ImageData
  after: ImageData
}

interface Tile {
  x: number
  y: number
  pixels: ImageData
}

/** The earlier pixels of a raster. Only tiles that are painted on are read, and each only once. */
export class TileBackup {
  private readonly tiles = new Map<number, Tile>()
  private touched: BoundsRect | null = null

  constructor(private readonly raster: PixelAccess) {}

  /** Call before painting in the rectangle. */
  keep(rect: BoundsRect): void {
    const box = clampToPixels(rect, this.raster.canvas)
    if (!box) return
    this.touched = boundsOfRects([this.touched ?? box, box])
    for (let y = box.y - (box.y % TILE_SIZE); y < box.y + box.height; y += TILE_SIZE) {
      for (let x = box.x - (box.x % TILE_SIZE); x < box.x + box.width; x += TILE_SIZE) {
        this.keepTile(x, y)
      }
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

  /** One patch over all kept rectangles, from the backup to the raster as it is now. */
  toPatch(): RepairPatch | null {
    const box = this.touched
    if (!box) return null
    const before = readPixels(this.raster, box)
    for (const { x, y, pixels } of this.tiles.values()) {
      copyPixels(pixels, before, x - box.x, y - box.y)
    }
    return { x: box.x, y: box.y, before, after: readPixels(this.raster, box) }
  }

  private keepTile(x: number, y: number): void {
    const { width, height } = this.raster.canvas
    const key = y * width + x
    if (this.tiles.has(key)) return
    const size = { width: Math.min(TILE_SIZE, width - x), height: Math.min(TILE_SIZE, height - y) }
    this.tiles.set(key, { x, y, pixels: readPixels(this.raster, { x, y, ...size }) })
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
