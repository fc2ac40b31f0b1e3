import type { ImageModelProfile, ImageModelProfileInput } from '../../../contract/image-models'

/** The settings of one image model as the page edits them. */
export interface ProfileForm {
  id?: string
  name: string
  provider: string
  baseUrl: string
  modelId: string
  maxConcurrentRequests: number
  /** The key that the user typed, if any: the host never returns the stored key. */
  apiKey: string
  enabled: boolean
  supportsSequentialImageGeneration: boolean
  parseAutoSizeFromImagePlan: boolean
  sendAutoAspectResolutionAsSize: boolean
}

export function imageModelProfileForm(profile?: Partial<ImageModelProfile>): ProfileForm {
  return {
    id: profile?.id,
    name: profile?.name || 'OpenAI',
    provider: profile?.provider || 'OpenAI Compatible',
    baseUrl: profile?.baseUrl || 'http://127.0.0.1:8000',
    modelId: profile?.modelId ?? '',
    maxConcurrentRequests: profile?.maxConcurrentRequests ?? 3,
    apiKey: '',
    enabled: profile?.enabled ?? profile?.isDefault ?? false,
    supportsSequentialImageGeneration: profile?.supportsSequentialImageGeneration ?? false,
    parseAutoSizeFromImagePlan: profile?.parseAutoSizeFromImagePlan ?? true,
    sendAutoAspectResolutionAsSize: profile?.sendAutoAspectResolutionAsSize ?? false,
  }
}

/** Omits an empty key, so that the host keeps the stored one. */
export function profileInputFromForm({ id, apiKey, ...form }: ProfileForm): ImageModelProfileInput {
  const typedKey = apiKey.trim()
  return {
    ...form,
    ...(id && { id }),
    ...(typedKey && { apiKey: typedKey }),
    setAsDefault: form.enabled,
  }
}
