/*
 * Defines the tiers and ratios that can be chosen and turns a pair of them into pixels. Sizes are
 * held for 2K alone, and `scaleToTier` derives a tier's size from them. Both lists also decide
 * which stored values count as known during normalization.
 */
import {
  IMAGE_DIMENSIONS_2K,
  type ImageDimensions,
  type ImageResolutionTier,
  scaleToTier,
} from '../../../contract/image-sizes'
import type { ImageAspectRatio } from '../../api/records/image-spec'

export const IMAGE_RESOLUTION_TIERS: readonly ImageResolutionTier[] = ['1K', '2K', '4K']

/** The selectable ratios, in display order. */
export const ASPECT_RATIO_OPTIONS: readonly { value: ImageAspectRatio; label: string }[] = [
  { value: 'auto', label: '智能' },
  { value: '1:1', label: '1:1' },
  { value: '3:4', label: '3:4' },
  { value: '4:3', label: '4:3' },
  { value: '4:5', label: '4:5' },
  { value: '5:4', label: '5:4' },
  { value: '16:9', label: '16:9' },
  { value: '9:16', label: '9:16' },
  { value: '16:10', label: '16:10' },
  { value: '2:3', label: '2:3' },
  { value: '3:2', label: '3:2' },
  { value: '21:9', label: '21:9' },
  { value: 'custom', label: '自定义' },
]

/**
 * `auto` and `custom` have no shape of their own, so they borrow 9:16; a lookup by ratio therefore
 * finds a size for them too.
 */
export const ASPECT_RATIO_SIZES_2K: Readonly<Record<ImageAspectRatio, ImageDimensions>> = {
  ...IMAGE_DIMENSIONS_2K,
  auto: IMAGE_DIMENSIONS_2K['9:16'],
  custom: IMAGE_DIMENSIONS_2K['9:16'],
}

/** The pixel size of a ratio at a resolution tier. */
export function tierDimensions(
  tier: ImageResolutionTier,
  ratio: ImageAspectRatio,
): ImageDimensions {
  // For example, 21:9 at 1K gives 1512x648.
  return scaleToTier(ASPECT_RATIO_SIZES_2K[ratio], tier)
}

export function aspectRatioLabel(ratio: string): string {
  // An unknown ratio is shown as it stands: "7:5" stays "7:5".
  return ASPECT_RATIO_OPTIONS.find((option) => option.value === ratio)?.label ?? ratio
}
