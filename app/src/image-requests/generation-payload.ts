import { promptText } from './request-entries'

export interface ImageGenerationRequest {
  modelId: string
  prompt: string
  workflowManifestSha256?: string
  size: string
  referenceImages: readonly { dataUrl: string }[]
  /** If positive, requests a batch of this many images. */
  sequentialImageCount?: number
  /** Makes a batch-capable model return a single image. */
  disableSequentialImageGeneration?: boolean
}

/** The JSON body of an image generation request. */
export function buildImageGenerationRequestPayload(request: ImageGenerationRequest) {
  const size = request.size.trim()
  const images = request.referenceImages.map(({ dataUrl }) => dataUrl.trim()).filter(Boolean)
  return {
    model: request.modelId.trim(),
    prompt: promptText(request.prompt, request.workflowManifestSha256),
    watermark: false,
    ...(size && { size }),
    ...(request.sequentialImageCount
      ? {
          output_format: 'png',
          response_format: 'url',
          sequential_image_generation: 'auto',
          sequential_image_generation_options: { max_images: request.sequentialImageCount },
        }
      : {
          n: 1,
          response_format: 'b64_json',
          ...(request.disableSequentialImageGeneration && {
            sequential_image_generation: 'disabled',
          }),
        }),
    ...(images.length > 0 && { image: images }),
  }
}
