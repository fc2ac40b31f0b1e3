import type { BoundsRect } from '../../../engine/document/records/point'

/** A rectangle of the canvas, in canvas units, drawn at `scale` device pixels per unit. */
export interface PreviewTile extends BoundsRect {
  scale: number
}

const MAX_DETAIL_PIXELS = 8_000_000
const MAX_BASE_PIXELS = 1_000_000
const DETAIL_MARGIN_PIXELS = 96
const TOLERANCE = 0.001

/** The tile scale, rounded up to a quarter power of two so that small zoom changes reuse a tile. */
export function previewScaleFor(zoom: number, pixelRatio: number): number {
  return 2 ** (Math.ceil(Math.log2(Math.max(0.01, zoom * pixelRatio)) * 4) / 4)
}

/** The detail tile: the whole canvas if that is small enough, else what is visible and a margin. */
export function previewTileFor(
  canvasWidth: number,
  canvasHeight: number,
  scale: number,
  visible: BoundsRect,
): PreviewTile {
  if (canvasWidth * canvasHeight * scale ** 2 <= MAX_DETAIL_PIXELS) {
    return { x: 0, y: 0, width: canvasWidth, height: canvasHeight, scale }
  }
  const margin = DETAIL_MARGIN_PIXELS / scale
  const x = Math.max(0, visible.x - margin)
  const y = Math.max(0, visible.y - margin)
  const width = Math.max(1, Math.min(canvasWidth, visible.x + visible.width + margin) - x)
  const height = Math.max(1, Math.min(canvasHeight, visible.y + visible.height + margin) - y)
  return {
    x,
    y,
    width,
    height,
    scale: Math.min(scale, Math.sqrt(MAX_DETAIL_PIXELS / (width * height))),
  }
}

/** The low-resolution tile of the whole canvas that lies below the detail tile. */
export function baseTileFor(width: number, height: number, detail: PreviewTile): PreviewTile {
  return {
    x: 0,
    y: 0,
    width,
    height,
    scale: Math.min(detail.scale, Math.sqrt(MAX_BASE_PIXELS / (width * height))),
  }
}

export function tileCovers(tile: PreviewTile, wanted: PreviewTile): boolean {
  return (
    tile.scale >= wanted.scale - TOLERANCE &&
    tile.x <= wanted.x + TOLERANCE &&
    tile.y <= wanted.y + TOLERANCE &&
    tile.x + tile.width >= wanted.x + wanted.width - TOLERANCE &&
    tile.y + tile.height >= wanted.y + wanted.height - TOLERANCE
  )
}
