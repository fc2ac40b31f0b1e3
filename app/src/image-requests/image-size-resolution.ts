/*
 * Decides which size an image request asks for and records where that size came from. An explicit
 * project size wins when the automatic aspect ratio is off. Otherwise the image plan's size is
 * parsed and fitted to the model, then the bare resolution tier is tried, and finally the size is
 * omitted.
 */
import type { ImageDimensions } from '../../../contract/image-sizes'
import type { ImageSizeSource, LocalImageRequest } from '../../../contract/local-images'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'
import { fitGptImage2Dimensions, isGptImage2Model } from './fit-gpt-image-2'
import { dimensionsForArbitraryRatio, dimensionsForBuiltInRatio } from './ratio-dimensions'

/** The size to request: "WxH", a tier such as "2K", or "" to omit it. */
export interface ImageSizeResolution {
  size: string
  source: ImageSizeSource
}

type SizedRequest = Pick<LocalImageRequest, 'autoAspectRatio' | 'resolutionTier' | 'size'> & {
  imagePlanSize?: string
}
type SizingProfile = Pick<
  ImageModelProfileRecord,
  'modelId' | 'parseAutoSizeFromImagePlan' | 'sendAutoAspectResolutionAsSize'
>

const MAX_IMAGE_DIMENSION = 8192
const DEFAULT_SIZE = '1440x2560'
const OMITTED: ImageSizeResolution = { size: '', source: 'omitted' }

export function imageRequestSizeResolution(
  request: SizedRequest,
  profile: SizingProfile,
): ImageSizeResolution {
  if (!request.autoAspectRatio) {
    // An explicit size is only trimmed, not fitted to the model's limits.
    return { size: (request.size || DEFAULT_SIZE).trim(), source: 'project_explicit' }
  }
  // A missing setting counts as on, matching the default in publicProfile.
  if (profile.parseAutoSizeFromImagePlan !== false && request.imagePlanSize !== undefined) {
    const planned = resolveImagePlanSizeResolution(
      request.imagePlanSize,
      request.resolutionTier,
      profile.modelId,
    )
    // An empty, unreadable or unusable plan size falls through to the tier.
    if (planned.size) return planned
  }
  const tier = request.resolutionTier?.trim().toUpperCase() ?? ''
  return profile.sendAutoAspectResolutionAsSize && ['1K', '2K', '4K'].includes(tier)
    ? { size: tier, source: 'resolution_tier_fallback' }
    : OMITTED
}

export function imageRequestSize(request: SizedRequest, profile: SizingProfile): string {
  return imageRequestSizeResolution(request, profile).size
}

/** Converts an image plan's size ("1024 × 1536", "16:9") to one that the model accepts. */
export function resolveImagePlanSizeResolution(
  planSize: string,
  tier: string | undefined,
  modelId: string,
): ImageSizeResolution {
  const planned = readPlanSize(planSize.trim(), tier)
  if (!planned || planned.width < 1 || planned.height < 1) return OMITTED
  // Sizes for gpt-image-2 are scaled into range, but for other models an edge above 8192 omits the
  // size instead of shrinking it, as with 9000x100.
  const size = isGptImage2Model(modelId)
    ? fitGptImage2Dimensions(planned.width, planned.height)
    : Math.max(planned.width, planned.height) <= MAX_IMAGE_DIMENSION && planned
  return size ? { size: `${size.width}x${size.height}`, source: planned.source } : OMITTED
}

function readPlanSize(
  text: string,
  tier: string | undefined,
): (ImageDimensions & { source: ImageSizeSource }) | undefined {
  const pixels = /^(\d+)\s*[xX×]\s*(\d+)$/.exec(text)
  if (pixels) {
    return { width: Number(pixels[1]), height: Number(pixels[2]), source: 'image_plan_pixels' }
  }
  const ratio = /^(\d+)\s*:\s*(\d+)$/.exec(text)
  if (!ratio) return undefined
  // Going through numbers drops leading zeros, so "016 : 9" still finds the "16:9" table entry.
  // Ratios are not reduced: "32:18" misses the table and gets 2816x1584 in 2K, not 2560x1440.
  const [width, height] = [Number(ratio[1]), Number(ratio[2])]
  // A zero side would give a zero area, which the scale calculation divides by.
  if (width < 1 || height < 1) return undefined
  const size =
    dimensionsForBuiltInRatio(`${width}:${height}`, tier) ??
    dimensionsForArbitraryRatio(width, height, tier)
  return { ...size, source: 'image_plan_ratio' }
}
