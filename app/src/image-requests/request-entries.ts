import type { ImageSizeSource, LocalImageRequest } from '../../../contract/local-images'
import type { ImageModelProfileRecord } from '../host-services'
import { imageRequestSizeResolution } from './image-size-resolution'

/** One prompt of a request, ready to send. */
export interface ImageRequestEntry {
  prompt: string
  /** The image plan's own size text; empty when it has none. */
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

/** A prompt that a manifest covers is sent exactly as the manifest has it. */
export function promptText(prompt: string | undefined, manifestSha256: string | undefined): string {
  const text = prompt ?? ''
  return manifestSha256 ? text : text.trim()
}

/** A whole number of images from 1 to 9; the fallback stands in for a missing count. */
export function normalizeImageRequestCount(value: unknown, fallback = 1): number {
  const count = Number(value)
  const wanted = Math.trunc(Number.isFinite(count) ? count : fallback) || 1
  return Math.min(Math.max(wanted, 1), MAX_IMAGES_PER_REQUEST)
}
