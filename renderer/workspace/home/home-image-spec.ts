import type { ImageDimensions, ImageResolutionTier } from '../../../contract/image-sizes'
import type { ImageAspectRatio, ImageSpec } from '../../api/records/image-spec'
import { tierDimensions } from '../image-spec/aspect-ratios'
import { clampImageEdge } from '../image-spec/clamp-whole-number'
import { autoImageSpec } from '../image-spec/normalize-image-spec'

const CUSTOM_EDGE = 1024

/** The specification as the home page holds it: with the texts of the two size inputs. */
export interface HomeImageSpec {
  tier: ImageResolutionTier
  ratio: ImageAspectRatio
  width: string
  height: string
  /** An untouched one leaves the choice to the designer. */
  touched: boolean
}

export const UNTOUCHED_IMAGE_SPEC: HomeImageSpec = {
  tier: '1K',
  ratio: 'auto',
  width: '',
  height: '',
  touched: false,
}

export function chooseTierAndRatio(
  tier: ImageResolutionTier,
  ratio: ImageAspectRatio,
): HomeImageSpec {
  if (ratio === 'auto') return { tier, ratio, width: '', height: '', touched: true }
  const { width, height } = tierDimensions(tier, ratio)
  return { tier, ratio, width: String(width), height: String(height), touched: true }
}

/** A typed edge makes the size a custom one. */
export function typeEdge(
  spec: HomeImageSpec,
  edge: 'width' | 'height',
  text: string,
): HomeImageSpec {
  return { ...spec, ratio: 'custom', [edge]: text, touched: true }
}

/** Shows what will be asked for once an input is left. */
export function settleEdges(spec: HomeImageSpec): HomeImageSpec {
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

/** What the brief carries; nothing when the user left it alone. */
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
