import type { BoundsRect, Size } from '../../../engine/document/records/point'
import { type Component, connectedComponents, pixelBounds } from './connected-components'

/** The glyph-like parts of a mask over a text's box. */
export interface TextStrokes {
  mask: Uint8Array
  /** The indexes that are set in `mask`, ascending. */
  pixels: Uint32Array
  components: BoundsRect[]
  /** The share of the box's width between the first and the last stroke. */
  spanX: number
  /** The share of the box's character-sized cells that hold strokes. */
  coverage: number
  /** The share of the original mask that is glyph-like. */
  keptRatio: number
}

const MIN_COMPONENT_PIXELS = 2
const MAX_CELLS = 12
/** What a line of text looks like. Areas and spans are shares of its box. */
const TEXT = {
  minComponents: 2,
  minPixels: 12,
  minArea: 0.025,
  maxArea: 0.56,
  minSpanX: 0.5,
  minSpanY: 0.35,
  minCoverage: 0.65,
  minKeptRatio: 0.68,
}

/** Null unless the mask looks like a line of text that fills the box. */
export function findTextStrokes(candidateMask: Uint8Array, box: Size): TextStrokes | null {
  const components = connectedComponents(candidateMask, box, MIN_COMPONENT_PIXELS).filter(
    (component) => isGlyphLike(component, box),
  )
  if (components.length < TEXT.minComponents) return null

  const mask = new Uint8Array(candidateMask.length)
  for (const component of components) for (const index of component.pixels) mask[index] = 1
  const pixels = setIndexes(mask)
  const span = pixelBounds(pixels, box.width)
  const spanX = span.width / box.width
  const coverage = cellCoverage(pixels, box)
  const keptRatio = pixels.length / countSet(candidateMask)
  const isText =
    pixels.length >= Math.max(TEXT.minPixels, TEXT.minArea * mask.length) &&
    pixels.length / mask.length <= TEXT.maxArea &&
    spanX >= TEXT.minSpanX &&
    span.height / box.height >= TEXT.minSpanY &&
    coverage >= TEXT.minCoverage &&
    keptRatio >= TEXT.minKeptRatio
  return isText ? { mask, pixels, components, spanX, coverage, keptRatio } : null
}

function isGlyphLike({ width, height, pixels }: Component, box: Size): boolean {
  const isSpeck = height < Math.max(2, 0.15 * box.height)
  const isTooWide =
    width > Math.max(1.55 * box.height, 0.18 * box.width) || width > 0.85 * box.width
  const isSolidBlock = pixels.length / (width * height) >= 0.9
  const isFrame = height >= 0.95 * box.height && width >= 0.5 * box.width
  return !(isSpeck || isTooWide || isSolidBlock || isFrame)
}

function cellCoverage(pixels: Uint32Array, { width, height }: Size): number {
  const cellCount = Math.max(2, Math.min(MAX_CELLS, Math.ceil(width / height)))
  const counts = new Uint32Array(cellCount)
  for (const index of pixels) counts[Math.floor(((index % width) / width) * cellCount)]!++
  const minPixelsPerCell = Math.max(2, 0.12 * height)
  return counts.filter((count) => count >= minPixelsPerCell).length / cellCount
}

function countSet(mask: Uint8Array): number {
  return mask.reduce((count, value) => count + value, 0)
}

function setIndexes(mask: Uint8Array): Uint32Array {
  const indexes = new Uint32Array(countSet(mask))
  let count = 0
  for (let index = 0; index < mask.length; index++) if (mask[index]) indexes[count++] = index
  return indexes
}
