/*
 * Builds the model requests for generating images but does not send them. Batches go as JSON to
 * the generations endpoint, and so do single requests, except that the gateway's model takes a
 * path of its own. For other models both kinds share their basic payload fields and differ only in
 * the sequential-image option.
 */
import { safeFileName } from '../../files/safe-file-name'
import type { ModelRequest } from '../../image-models/fetch-model-json'
import { buildImageGenerationRequestPayload } from '../../image-requests/generation-payload'
import {
  isLaozhangGptImageModel,
  laozhangGptImageRequest,
} from '../../image-requests/laozhang-gateway'
import { modelEndpoint } from '../../image-requests/model-endpoint'
import type { ImageRequestEntry } from '../../image-requests/request-entries'
import { imageForm } from './image-form'
import type { ReferenceImage } from './reference-images'
import type { UsableModel } from './usable-model'

export interface GenerationInput {
  model: UsableModel
  entry: ImageRequestEntry
  referenceImages: readonly ReferenceImage[]
  workflowManifestSha256?: string
}

/** Requests `imageCount` images for one prompt. */
export function batchRequest(input: GenerationInput, imageCount: number): ModelRequest {
  return jsonRequest(
    input.model,
    buildImageGenerationRequestPayload({
      ...payloadFields(input),
      sequentialImageCount: imageCount,
    }),
  )
}

export function singleRequest(input: GenerationInput): ModelRequest {
  const { model } = input
  if (isLaozhangGptImageModel(model.profile)) return gatewayRequest(input)
  // A model that can make image sequences is told not to, since this request is for a single
  // prompt; for other models the flag is false.
  return jsonRequest(
    model,
    buildImageGenerationRequestPayload({
      ...payloadFields(input),
      disableSequentialImageGeneration: model.profile.supportsSequentialImageGeneration,
    }),
  )
}

/** The gateway accepts reference images only on its edits endpoint. */
function gatewayRequest(input: GenerationInput): ModelRequest {
  const { model, entry, referenceImages, workflowManifestSha256 } = input
  const { modelId, baseUrl } = model.profile
  const { prompt, size } = laozhangGptImageRequest({
    modelId,
    prompt: entry.prompt,
    size: entry.resolvedImageSize,
    workflowManifestSha256,
  })
  if (referenceImages.length === 0) {
    // Spreading an empty `size` adds nothing, so the key is absent from the JSON instead of being
    // sent empty.
    return jsonRequest(model, { model: modelId, prompt, ...(size && { size }) })
  }
  // The form needs raw bytes, so each data URL is cut after its first comma and decoded:
  // `data:image/png;base64,AAAA` leaves `AAAA`.
  const images = referenceImages.map(({ dataUrl, mimeType, fileName }) => ({
    bytes: Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'),
    mimeType,
    fileName: safeFileName(fileName, 'reference.png'),
  }))
  // `imageForm` skips an empty size, which matches the JSON request above.
  return {
    url: modelEndpoint(baseUrl, '/v1/images/edits'),
    apiKey: model.apiKey,
    body: imageForm({ model: modelId, prompt, size }, images),
  }
}

function payloadFields({ model, entry, referenceImages, workflowManifestSha256 }: GenerationInput) {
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
