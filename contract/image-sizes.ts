export type ImageResolutionTier = '1K' | '2K' | '4K'

export interface ImageDimensions {
  width: number
  height: number
}

/** The built-in ratios with their size in the 2K tier. */
export const IMAGE_DIMENSIONS_2K = {
  '1:1': { width: 2048, height: 2048 },
  '3:4': { width: 1728, height: 2304 },
  '4:3': { width: 2304, height: 1728 },
  '4:5': { width: 1792, height: 2240 },
  '5:4': { width: 2240, height: 1792 },
  '16:9': { width: 2560, height: 1440 },
  '9:16': { width: 1440, height: 2560 },
  '16:10': { width: 2560, height: 1600 },
  '2:3': { width: 1664, height: 2496 },
  '3:2': { width: 2496, height: 1664 },
  '21:9': { width: 3024, height: 1296 },
} as const satisfies Record<string, ImageDimensions>

export type BuiltInImageRatio = keyof typeof IMAGE_DIMENSIONS_2K

const TIER_SCALE: Record<ImageResolutionTier, number> = { '1K': 0.5, '2K': 1, '4K': 2 }

/** A 2K size in another tier: half of each edge for 1K, double for 4K. */
export function scaleToTier(size: ImageDimensions, tier: ImageResolutionTier): ImageDimensions {
  const scale = TIER_SCALE[tier]
  return { width: size.width * scale, height: size.height * scale }
}
