/*
 * Turns one prompt entry, its model and its reference images into the URL, key and body of a model
 * request, without sending anything. `groupRequest` asks for several images in one call, while
 * `singleRequest` asks for one and sends gateway models down a path of their own. JSON bodies go
 * to the generations endpoint; the gateway with reference images gets a multipart form at the
 * edits endpoint.
 */
import { safeFileName } from '../files/safe-file-name'
import type { ModelRequest } from '../image-models/fetch-model-json'
import { buildImageGenerationRequestPayload } from '../image-requests/generation-payload'
import {
  isLaozhangGptImageModel,
  laozhangGptImageRequest,
} from '../image-requests/laozhang-gateway'
import { modelEndpoint } from '../image-requests/model-endpoint'
import type { ImageRequestEntry } from '../image-requests/request-entries'
import { imageForm } from './image-form'
import type { ReferenceImage } from './reference-images'
import type { UsableModel } from './usable-model'

/** What one model request is made of. */
export interface GenerationRequestParts {
  model: UsableModel
  entry: ImageRequestEntry
  referenceImages: readonly ReferenceImage[]
  workflowManifestSha256?: string
}

/** Asks for so many images of one prompt at once. */
export function groupRequest(parts: GenerationRequestParts, imageCount: number): ModelRequest {
  return jsonRequest(
    parts.model,
    buildImageGenerationRequestPayload({
      ...payloadParts(parts),
      sequentialImageCount: imageCount,
    }),
  )
}

export function singleRequest(parts: GenerationRequestParts): ModelRequest {
  const { model } = parts
  if (isLaozhangGptImageModel(model.profile)) return gatewayRequest(parts)
  // A model that could return a series is told not to, so that a single request yields a single
  // image.
  return jsonRequest(
    model,
    buildImageGenerationRequestPayload({
      ...payloadParts(parts),
      disableSequentialImageGeneration: model.profile.supportsSequentialImageGeneration,
    }),
  )
}

/** The gateway takes reference images through its edits only. */
function gatewayRequest(parts: GenerationRequestParts): ModelRequest {
  const { model, entry, referenceImages, workflowManifestSha256 } = parts
  const { modelId, baseUrl } = model.profile
  // Prompt and size can both come back changed: for `gpt-image-2-vip`, 4096x2304 becomes 3840x2160
  // in each, while `gpt-image-1` loses that size.
  const { prompt, size } = laozhangGptImageRequest({
    modelId,
    prompt: entry.prompt,
    size: entry.resolvedImageSize,
    workflowManifestSha256,
  })
  if (referenceImages.length === 0) {
    return jsonRequest(model, { model: modelId, prompt, ...(size && { size }) })
  }
  // Only the text after the comma is base64: `data:image/png;base64,AAAA` becomes the bytes of
  // `AAAA`. Without a comma, `indexOf` gives -1 and the whole string is decoded.
  const images = referenceImages.map(({ dataUrl, mimeType, fileName }) => ({
    bytes: Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'),
    mimeType,
    fileName: safeFileName(fileName, 'reference.png'),
  }))
  return {
    url: modelEndpoint(baseUrl, '/v1/images/edits'),
    apiKey: model.apiKey,
    body: imageForm({ model: modelId, prompt, size }, images),
  }
}

function payloadParts({
  model,
  entry,
  referenceImages,
  workflowManifestSha256,
}: GenerationRequestParts) {
  return {
    modelId: model.profile.modelId,
    prompt: entry.prompt,
    size: entry.resolvedImageSize,
    referenceImages,
    workflowManifestSha256,
  }
}

function jsonRequest({ profile, apiKey }: UsableModel, body: object): ModelRequest {
  return {
    url: modelEndpoint(profile.baseUrl, '/v1/images/generations'),
    apiKey,
    body: JSON.stringify(body),
  }
}
