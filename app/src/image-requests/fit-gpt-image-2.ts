/*
 * Fits a requested size to the edge, area and ratio limits for gpt-image-2 models. One scale
 * factor is chosen for both edges, each edge is rounded to a multiple of 16, and the rounded
 * result is checked again.
 */
import type { ImageDimensions } from '../../../contract/image-sizes'

const GPT_IMAGE_2_MAX_EDGE = 3840
const GPT_IMAGE_2_MIN_PIXELS = 640 * 1024
const GPT_IMAGE_2_MAX_PIXELS = 3840 * 2160
const GPT_IMAGE_2_MAX_RATIO = 3
const EDGE_UNIT = 16

export function isGptImage2Model(modelId: string): boolean {
  return modelId.toLowerCase().includes('gpt-image-2')
}

/** The nearest size that a gpt-image-2 model accepts, or undefined if the ratio allows none. */
export function fitGptImage2Dimensions(width: number, height: number): ImageDimensions | undefined {
  if (width < 1 || height < 1 || edgeRatio(width, height) > GPT_IMAGE_2_MAX_RATIO) return undefined

  const pixels = width * height
  const largestScale = Math.min(
    GPT_IMAGE_2_MAX_EDGE / Math.max(width, height),
    Math.sqrt(GPT_IMAGE_2_MAX_PIXELS / pixels),
  )
  const smallestScale = Math.sqrt(GPT_IMAGE_2_MIN_PIXELS / pixels)
  if (largestScale < smallestScale) return undefined

  // Keeps the size unscaled if it is within the limits. Growing rounds up to stay above the
  // minimum area, and other cases round down to stay below the maxima: 512x512 needs a scale of
  // about 1.58, giving 809.5, which becomes 816.
  const scale = Math.min(Math.max(1, smallestScale), largestScale)
  const round = scale > 1 ? Math.ceil : Math.floor
  const fitEdge = (edge: number) => round((edge * scale) / EDGE_UNIT) * EDGE_UNIT
  const fitted = { width: fitEdge(width), height: fitEdge(height) }
  // For example, 1000x3000 has a ratio of exactly 3, but rounds down to 992x2992, about 3.02, and
  // is refused.
  return isAccepted(fitted) ? fitted : undefined
}

// Rounding to EDGE_UNIT can violate any of these limits.
function isAccepted({ width, height }: ImageDimensions): boolean {
  return (
    Math.min(width, height) >= EDGE_UNIT &&
    Math.max(width, height) <= GPT_IMAGE_2_MAX_EDGE &&
    width * height >= GPT_IMAGE_2_MIN_PIXELS &&
    width * height <= GPT_IMAGE_2_MAX_PIXELS &&
    edgeRatio(width, height) <= GPT_IMAGE_2_MAX_RATIO
  )
}

function edgeRatio(width: number, height: number): number {
  return Math.max(width, height) / Math.min(width, height)
}
