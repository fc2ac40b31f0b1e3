import type { Size } from '../../../engine/document/records/point'

const MAX_CANVAS_SIDE = 30_000
/** The limit for the canvas, and for any one layer. */
const MAX_IMAGE_PIXELS = 25_000_000
const MAX_TOTAL_PIXELS = 48_000_000

/** Bounds the memory of one PSD export. */
export interface PixelBudget {
  /** Call it before the layer is rendered. Throws when the layer does not fit. */
  addLayer(name: string, size: Size): void
}

/** Throws when the canvas alone is too large. */
export function createPixelBudget({ width, height }: Size): PixelBudget {
  if (![width, height].every((side) => side >= 1 && side <= MAX_CANVAS_SIDE)) {
    throw new Error(`PSD 仅支持边长不超过 ${MAX_CANVAS_SIDE.toLocaleString()} 像素的画布。`)
  }
  let totalPixels = width * height
  if (totalPixels > MAX_IMAGE_PIXELS) throw new Error('PSD 画布像素总量过大，请缩小画布后重试。 ')
  return {
    addLayer(name, size) {
      const pixels = size.width * size.height
      if (!(pixels >= 1)) throw new Error(`图层“${name}”没有可导出的内容。`)
      if (pixels > MAX_IMAGE_PIXELS) throw new Error(`图层“${name}”像素过大，请缩小该图层后重试。`)
      totalPixels += pixels
      if (totalPixels > MAX_TOTAL_PIXELS) {
        throw new Error('PSD 图层像素总量过大，请减少超大图层后重试。 ')
      }
    },
  }
}
