/*
 * Pairs a model profile with its API key, or throws if the model ID or a required key is missing.
 */
import type { ImageModels } from '../../host-services'
import { requiresApiKeyForModelBaseUrl } from '../../image-models/model-base-url'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'

/** A validated profile with its decrypted key. */
export interface UsableModel {
  profile: ImageModelProfileRecord
  apiKey: string
}

export function usableModel(
  profile: ImageModelProfileRecord,
  models: Pick<ImageModels, 'readApiKey'>,
): UsableModel {
  if (!profile.modelId) throw new Error('请先填写图片模型 ID。')
  const apiKey = models.readApiKey(profile)
  // A missing key passes where the base URL needs none, so `apiKey` can be empty.
  if (!apiKey && requiresApiKeyForModelBaseUrl(profile.baseUrl)) {
    throw new Error('远程图片模型需要先在模型配置页保存 API Key。')
  }
  return { profile, apiKey }
}
