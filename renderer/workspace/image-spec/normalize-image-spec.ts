/*
 * Turns loosely typed stored fields into a complete `ImageSpec` and derives other forms from it.
 * Project records and designer defaults both pass through `normalizeImageSpec`, which settles tier
 * and ratio before `imageSpecOf` settles the edges. An automatic spec has null edges, a custom one
 * accepts edges from 1 pixel, and a built-in ratio from 512, all up to 8192. Comparison and the
 * local request fields build on that normalized form.
 */
import type { ImageResolutionTier } from '../../../contract/image-sizes'
import type { RetryImageSpec } from '../../../contract/local-images'
import type { Designer } from '../../api/records/designer'
import type { ImageAspectRatio, ImageSpec, StoredImageSpec } from '../../api/records/image-spec'
import { ASPECT_RATIO_OPTIONS, IMAGE_RESOLUTION_TIERS, tierDimensions } from './aspect-ratios'
import { clampCustomImageEdge, clampImageEdge } from './clamp-image-values'

/**
 * Equals what `normalizeImageSpec` returns for a missing record; change the fallbacks there and
 * the custom defaults along with it.
 */
export const DEFAULT_IMAGE_SPEC: ImageSpec = {
  image_resolution_tier: '2K',
  image_aspect_ratio: '9:16',
  image_width: 1440,
  image_height: 2560,
}

/**
 * Null edges keep automatic specs of one tier equal in `sameImageSpec`, whatever size their
 * records once held.
 */
export function autoImageSpec(tier: ImageResolutionTier): ImageSpec {
  return {
    image_resolution_tier: tier,
    image_aspect_ratio: 'auto',
    image_width: null,
    image_height: null,
  }
}

/**
 * A blank or non-numeric edge becomes 1440 or 2560 at any tier, so an empty custom size at 4K is
 * still 1440x2560. A number is clamped instead: "0" gives 1.
 */
function customImageSpec(
  tier: ImageResolutionTier,
  width: unknown,
  height: unknown,
  defaultWidth = 1440,
  defaultHeight = 2560,
): ImageSpec {
  return {
    image_resolution_tier: tier,
    image_aspect_ratio: 'custom',
    image_width: clampCustomImageEdge(width, defaultWidth),
    image_height: clampCustomImageEdge(height, defaultHeight),
  }
}

/** A width and height within limits are kept even if they do not match the ratio. */
export function imageSpecOf(
  tier: ImageResolutionTier,
  ratio: ImageAspectRatio,
  width: unknown,
  height: unknown,
): ImageSpec {
  if (ratio === 'auto') return autoImageSpec(tier)
  if (ratio === 'custom') return customImageSpec(tier, width, height)
  // The edges are settled independently, each with the ratio's own size as its fallback. At 4K and
  // 1:1, a width of 9000 without a height gives 8192x4096, which is no longer square.
  const size = tierDimensions(tier, ratio)
  return {
    image_resolution_tier: tier,
    image_aspect_ratio: ratio,
    image_width: clampImageEdge(width, size.width),
    image_height: clampImageEdge(height, size.height),
  }
}

/** The spec at another tier; a custom size stays as it is. */
export function withResolutionTier(spec: ImageSpec, tier: ImageResolutionTier): ImageSpec {
  const { image_aspect_ratio: ratio, image_width, image_height } = spec
  if (tier === spec.image_resolution_tier) return spec
  // A built-in ratio takes the new tier's standard size, so an adjusted size is dropped: 1000x1400
  // at 3:4 does not survive a change of tier. The same tier returns early above and keeps it.
  const size =
    ratio === 'custom' ? { width: image_width, height: image_height } : tierDimensions(tier, ratio)
  return imageSpecOf(tier, ratio, size.width, size.height)
}

/** Builds a valid spec from any record with the spec fields, defaulting the invalid ones. */
export function normalizeImageSpec(stored: StoredImageSpec | null | undefined): ImageSpec {
  // Tier and ratio are checked separately, so an unknown "8K" becomes 2K while a known ratio
  // beside it is kept. A null record leaves all four fields undefined and gets every default.
  const tier = IMAGE_RESOLUTION_TIERS.find((known) => known === stored?.image_resolution_tier)
  const ratio = ASPECT_RATIO_OPTIONS.find((known) => known.value === stored?.image_aspect_ratio)
  return imageSpecOf(
    tier ?? '2K',
    ratio?.value ?? '9:16',
    stored?.image_width,
    stored?.image_height,
  )
}

export function designerDefaultImageSpec(
  designer: Partial<Designer> | null | undefined,
): ImageSpec {
  return normalizeImageSpec({
    image_resolution_tier: designer?.default_image_resolution_tier,
    image_aspect_ratio: designer?.default_image_aspect_ratio,
    image_width: designer?.default_image_width,
    image_height: designer?.default_image_height,
  })
}

/**
 * Only the second argument is normalized, so `spec` must already be; otherwise a string edge
 * "1000" would differ from the number 1000.
 */
export function sameImageSpec(
  spec: ImageSpec,
  project: StoredImageSpec | null | undefined,
): boolean {
  const other = normalizeImageSpec(project)
  return (
    spec.image_resolution_tier === other.image_resolution_tier &&
    spec.image_aspect_ratio === other.image_aspect_ratio &&
    spec.image_width === other.image_width &&
    spec.image_height === other.image_height
  )
}

/** The spec as the fields of a local image request. */
export function localSpecFields(spec: ImageSpec): RetryImageSpec {
  // An automatic spec has no `size`, so the flag carries that choice explicitly.
  return {
    size: imageSpecSize(spec),
    resolutionTier: spec.image_resolution_tier,
    autoAspectRatio: spec.image_aspect_ratio === 'auto',
  }
}

/** The `size` of a local image request, such as "1024x1536"; `undefined` for "auto". */
export function imageSpecSize(spec: ImageSpec): string | undefined {
  if (spec.image_aspect_ratio === 'auto') return undefined
  // Used only for an edge that is null or undefined; the 9:16 size of the spec's tier fills it, so
  // the text never contains "null".
  const fallback = tierDimensions(spec.image_resolution_tier, '9:16')
  return `${spec.image_width ?? fallback.width}x${spec.image_height ?? fallback.height}`
}
