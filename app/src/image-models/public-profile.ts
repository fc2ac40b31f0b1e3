/*
 * Builds the view of a stored image model profile that pages receive. Fields are copied by name
 * rather than spread, so a record field such as encryptedApiKey stays out unless it is listed
 * here. The key arrives separately and leaves as a flag and a masked preview.
 */
import type { ImageModelProfile } from '../../../contract/image-models'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'
import { maskSecret } from './api-key'
import { DEFAULT_MAX_CONCURRENT_REQUESTS } from './profile-input'

/** The profile as exposed to pages, without its key. */
export function publicProfile(
  profile: ImageModelProfileRecord & { enabled: boolean },
  apiKey: string,
): ImageModelProfile {
  // The ?? defaults fill in missing values, so a stored false stays false.
  return {
    id: profile.id,
    name: profile.name,
    provider: profile.provider,
    baseUrl: profile.baseUrl,
    modelId: profile.modelId,
    maxConcurrentRequests: profile.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS,
    enabled: profile.enabled,
    isDefault: profile.enabled,
    supportsSequentialImageGeneration: profile.supportsSequentialImageGeneration ?? false,
    parseAutoSizeFromImagePlan: profile.parseAutoSizeFromImagePlan ?? true,
    sendAutoAspectResolutionAsSize: profile.sendAutoAspectResolutionAsSize ?? false,
    hasApiKey: apiKey !== '',
    apiKeyPreview: maskSecret(apiKey),
    createdAt: profile.createdAt,
    updatedAt: profile.updatedAt,
  }
}
