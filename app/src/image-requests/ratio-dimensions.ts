/*
 * Turns an aspect ratio and a resolution tier into pixel dimensions. Ratios in the built-in table
 * take their dimensions from there, and others are computed from the tier's target area.
 */
import {
  type BuiltInImageRatio,
  IMAGE_DIMENSIONS_2K,
  type ImageDimensions,
  type ImageResolutionTier,
  scaleToTier,
} from '../../../contract/image-sizes'

/**
 * The side of a square whose area is the tier's target, not a limit on either edge.
 */
const IMAGE_TIER_TARGET_EDGE: Readonly<Record<ImageResolutionTier, number>> = {
  '1K': 1024,
  '2K': 2048,
  '4K': 4096,
}

// Image models want edges that are multiples of this.
const EDGE_UNIT = 16

/** The size for a ratio that matches a key of the built-in table exactly. */
export function dimensionsForBuiltInRatio(
  ratio: string,
  tier: string | undefined,
): ImageDimensions | undefined {
  // Checks own keys, so inherited names such as "constructor" do not match.
  if (!Object.hasOwn(IMAGE_DIMENSIONS_2K, ratio)) return undefined
  return scaleToTier(IMAGE_DIMENSIONS_2K[ratio as BuiltInImageRatio], knownTier(tier))
}

/** The size with exactly this ratio whose area is closest to the tier's. */
export function dimensionsForArbitraryRatio(
  widthRatio: number,
  heightRatio: number,
  tier: string | undefined,
): ImageDimensions {
  const divisor = greatestCommonDivisor(widthRatio, heightRatio)
  // The reduced ratio times 16 is the smallest size that keeps the ratio exact with both edges
  // multiples of 16.
  const unitWidth = (widthRatio / divisor) * EDGE_UNIT
  const unitHeight = (heightRatio / divisor) * EDGE_UNIT
  const unitPixels = unitWidth * unitHeight
  const targetPixels = IMAGE_TIER_TARGET_EDGE[knownTier(tier)] ** 2

  const idealScale = Math.sqrt(targetPixels / unitPixels)
  // At least 1, so a ratio like 1000:999 gives 16000x15984, far above the tier's area.
  const smaller = Math.max(1, Math.floor(idealScale))
  const larger = Math.max(1, Math.ceil(idealScale))
  const distance = (scale: number) => Math.abs(unitPixels * scale ** 2 - targetPixels)
  // For 7:5 in 2K the unit is 112x80 and the ideal scale about 21.6; 22 is closer in area than 21,
  // giving 2464x1760.
  const scale = distance(larger) < distance(smaller) ? larger : smaller
  return { width: unitWidth * scale, height: unitHeight * scale }
}

function greatestCommonDivisor(a: number, b: number): number {
  let [larger, smaller] = [Math.abs(Math.trunc(a)), Math.abs(Math.trunc(b))]
  while (smaller) [larger, smaller] = [smaller, larger % smaller]
  return larger || 1
}

function knownTier(tier: string | undefined): ImageResolutionTier {
  const name = tier?.trim().toUpperCase()
  // Missing and unknown tiers, such as "8K", count as 2K.
  return name === '1K' || name === '4K' ? name : '2K'
}
