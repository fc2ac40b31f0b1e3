import * as v from 'valibot'
import type { BuiltInImageRatio, ImageResolutionTier } from '../../../contract/image-sizes'
import { maybeNumber, maybeString, openObject } from '../../../contract/tolerant-schema'

/** "auto": the prompt decides the size. "custom": the user typed it. */
export type ImageAspectRatio = 'auto' | BuiltInImageRatio | 'custom'

/** The requested resolution and size; width and height are null for "auto". */
export interface ImageSpec {
  image_resolution_tier: ImageResolutionTier
  image_aspect_ratio: ImageAspectRatio
  image_width: number | null
  image_height: number | null
}

/** The unchecked fields of a service record; `normalizeImageSpec` makes an `ImageSpec` of them. */
export const StoredImageSpecSchema = openObject({
  image_resolution_tier: maybeString,
  image_aspect_ratio: maybeString,
  image_width: maybeNumber,
  image_height: maybeNumber,
})
export type StoredImageSpec = v.InferOutput<typeof StoredImageSpecSchema>

/** "auto": the service decides from the brief. */
export const ImageCountSchema = v.union([v.number(), v.literal('auto')])
export type ImageCount = v.InferOutput<typeof ImageCountSchema>

/** Copies only the `ImageSpec` fields, for a request body. */
export function imageSpecFields(spec: ImageSpec): ImageSpec {
  return {
    image_resolution_tier: spec.image_resolution_tier,
    image_aspect_ratio: spec.image_aspect_ratio,
    image_width: spec.image_width,
    image_height: spec.image_height,
  }
}
