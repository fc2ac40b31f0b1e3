import type { ImageDimensions, ImageResolutionTier } from '../../../contract/image-sizes'
import type { ImageAspectRatio, ImageSpec } from '../../api/records/image-spec'
import { tierDimensions } from './aspect-ratios'
import { clampImageEdge } from './clamp-image-values'
import { autoImageSpec } from './normalize-image-spec'

const CUSTOM_EDGE = 1024

/** The home page's image spec, with the raw text of the size fields. */
export interface HomeImageSpec {
  tier: ImageResolutionTier
  ratio: ImageAspectRatio
  width: string
  height: string
  /** Until touched, the designer's default spec applies. */
  touched: boolean
}

export const UNTOUCHED_IMAGE_SPEC: HomeImageSpec = {
  tier: '1K',
  ratio: 'auto',
  width: '',
  height: '',
  touched: false,
}

export function homeImageSpec(spec: ImageSpec, touched: boolean): HomeImageSpec {
  return {
    tier: spec.image_resolution_tier,
    ratio: spec.image_aspect_ratio,
    width: String(spec.image_width ?? ''),
    height: String(spec.image_height ?? ''),
    touched,
  }
}

export function chooseTierAndRatio(
  tier: ImageResolutionTier,
  ratio: ImageAspectRatio,
): HomeImageSpec {
  if (ratio === 'auto') return { tier, ratio, width: '', height: '', touched: true }
  const { width, height } = tierDimensions(tier, ratio)
  return { tier, ratio, width: String(width), height: String(height), touched: true }
}

/** The spec at another tier; a custom size stays as it is. */
export function withTier(spec: HomeImageSpec, tier: ImageResolutionTier): HomeImageSpec {
  if (tier === spec.tier) return spec
  return spec.ratio === 'custom' ? { ...spec, tier } : chooseTierAndRatio(tier, spec.ratio)
}

/** Typing a width or height switches to the custom ratio. */
export function editEdge(
  spec: HomeImageSpec,
  edge: 'width' | 'height',
  text: string,
): HomeImageSpec {
  return { ...spec, ratio: 'custom', [edge]: text, touched: true }
}

/** Replaces the typed text with the clamped size, when a field loses the focus. */
export function normalizeEdges(spec: HomeImageSpec): HomeImageSpec {
  const size = requestedSize(spec)
  if (spec.ratio !== 'custom' || !size) return spec
  return { ...spec, width: String(size.width), height: String(size.height) }
}

export function requestedSize(spec: HomeImageSpec): ImageDimensions | undefined {
  if (spec.ratio === 'auto') return undefined
  if (spec.ratio !== 'custom') return tierDimensions(spec.tier, spec.ratio)
  return {
    width: clampImageEdge(spec.width, CUSTOM_EDGE),
    height: clampImageEdge(spec.height, CUSTOM_EDGE),
  }
}

/** The spec to send with the brief; `undefined` if the user did not touch it. */
export function briefImageSpec(spec: HomeImageSpec): ImageSpec | undefined {
  if (!spec.touched) return undefined
  const size = requestedSize(spec)
  if (!size) return autoImageSpec(spec.tier)
  return {
    image_resolution_tier: spec.tier,
    image_aspect_ratio: spec.ratio,
    image_width: size.width,
    image_height: size.height,
  }
}
