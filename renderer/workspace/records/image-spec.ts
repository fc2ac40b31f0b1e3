import type { BuiltInImageRatio, ImageResolutionTier } from '../../../contract/image-sizes'

/** "auto": the prompt decides the size. "custom": the user typed it. */
export type ImageAspectRatio = 'auto' | BuiltInImageRatio | 'custom'

/** Resolution and size of the images asked for; the edges are null for "auto". */
export interface ImageSpec {
  image_resolution_tier: ImageResolutionTier
  image_aspect_ratio: ImageAspectRatio
  image_width: number | null
  image_height: number | null
}

/** The four fields as a record of the service carries them; `normalizeImageSpec` reads them. */
export interface StoredImageSpec {
  image_resolution_tier?: string | null
  image_aspect_ratio?: string | null
  image_width?: number | null
  image_height?: number | null
}

/** "auto": the service decides from the brief. */
export type ImageCount = number | 'auto'

/** The four fields alone: the form in which a spec enters a request body. */
export function imageSpecFields(spec: ImageSpec): ImageSpec {
  return {
    image_resolution_tier: spec.image_resolution_tier,
    image_aspect_ratio: spec.image_aspect_ratio,
    image_width: spec.image_width,
    image_height: spec.image_height,
  }
}
