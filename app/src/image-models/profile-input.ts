import { type ImageModelProfileInput, INVALID_REQUEST_LIMIT } from '../../../contract/image-models'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'
import { normalizeBaseUrl } from '../settings/normalize-base-url'
import { isAllowedModelBaseUrl, rejectUrlCredentials } from './model-base-url'

export const DEFAULT_MAX_CONCURRENT_REQUESTS = 3

const MAX_NAME_LENGTH = 80
const MAX_MODEL_ID_LENGTH = 120

/** Merges the input over the stored record. Throws a user-facing error for invalid values. */
export function sanitizeProfileInput(
  input: ImageModelProfileInput,
  stored: ImageModelProfileRecord | undefined,
) {
  const maxConcurrentRequests =
    input.maxConcurrentRequests !== undefined
      ? input.maxConcurrentRequests
      : (stored?.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS)
  if (!Number.isSafeInteger(maxConcurrentRequests) || maxConcurrentRequests < 1) {
    throw new Error(INVALID_REQUEST_LIMIT)
  }
  const baseUrl = (input.baseUrl || stored?.baseUrl || '').trim()
  if (!isAllowedModelBaseUrl(baseUrl)) {
    throw new Error('图片模型地址只允许 HTTPS 远程地址，或 localhost/127.0.0.1 本机 HTTP 地址。')
  }
  rejectUrlCredentials(baseUrl)
  return {
    id: input.id?.trim() || stored?.id,
    name: clip(input.name?.trim() || stored?.name || '本机图片模型', MAX_NAME_LENGTH),
    provider: clip(input.provider || stored?.provider || 'OpenAI Compatible', MAX_NAME_LENGTH),
    baseUrl: normalizeBaseUrl(baseUrl, ''),
    modelId: clip(input.modelId || stored?.modelId || '', MAX_MODEL_ID_LENGTH),
    maxConcurrentRequests,
    enabled: input.enabled ?? input.setAsDefault ?? stored?.enabled ?? false,
    supportsSequentialImageGeneration:
      input.supportsSequentialImageGeneration ?? stored?.supportsSequentialImageGeneration ?? false,
    parseAutoSizeFromImagePlan:
      input.parseAutoSizeFromImagePlan ?? stored?.parseAutoSizeFromImagePlan ?? true,
    sendAutoAspectResolutionAsSize:
      input.sendAutoAspectResolutionAsSize ?? stored?.sendAutoAspectResolutionAsSize ?? false,
    /** A newly typed key; empty keeps the stored one. */
    apiKey: input.apiKey?.trim() ?? '',
  }
}

function clip(text: string, maxLength: number): string {
  return text.trim().slice(0, maxLength)
}
