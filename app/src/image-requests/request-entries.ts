import type { ImageSizeSource, LocalImageRequest } from '../../../contract/local-images'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'
import { imageRequestSizeResolution } from './image-size-resolution'

/** One prompt of a request, ready to send. */
export interface ImageRequestEntry {
  prompt: string
  /** The image plan's size as written, or "". */
  imagePlanSize: string
  resolvedImageSize: string
  imageSizeSource: ImageSizeSource
}

const MAX_IMAGES_PER_REQUEST = 9

export function imageGenerationRequestEntries(
  request: LocalImageRequest,
  profile: ImageModelProfileRecord,
): ImageRequestEntry[] {
  return (request.prompts ?? [])
    .map((prompt, index) => {
      const imagePlanSize = request.imagePlanSizes?.[index]?.trim() ?? ''
      const { size, source } = imageRequestSizeResolution({ ...request, imagePlanSize }, profile)
      return {
        prompt: promptText(prompt, request.workflowManifestSha256),
        imagePlanSize,
        resolvedImageSize: size,
        imageSizeSource: source,
      }
    })
    .filter(({ prompt }) => prompt.trim() !== '')
}

/** Trims the prompt, unless a manifest has frozen its exact text. */
export function promptText(prompt: string | undefined, manifestSha256: string | undefined): string {
  const text = prompt ?? ''
  return manifestSha256 ? text : text.trim()
}

/** Clamps an image count to an integer from 1 to 9, using the fallback if it is missing. */
export function normalizeImageRequestCount(value: unknown, fallback = 1): number {
  const count = Number(value)
  const wanted = Math.trunc(Number.isFinite(count) ? count : fallback) || 1
  return Math.min(Math.max(wanted, 1), MAX_IMAGES_PER_REQUEST)
}
