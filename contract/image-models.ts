/** The error message for a `maxConcurrentRequests` that is not a positive integer. */
export const INVALID_REQUEST_LIMIT = '最大并发请求数必须是正整数。'

/** An image model as exposed to pages: never includes the API key. */
export interface ImageModelProfile {
  id: string
  name: string
  provider: string
  baseUrl: string
  modelId: string
  maxConcurrentRequests: number
  enabled: boolean
  isDefault: boolean
  supportsSequentialImageGeneration: boolean
  parseAutoSizeFromImagePlan: boolean
  sendAutoAspectResolutionAsSize: boolean
  hasApiKey: boolean
  apiKeyPreview: string
  createdAt: string
  updatedAt: string
}

/** What the settings page sends to save, test or query a model. */
export interface ImageModelProfileInput {
  id?: string
  name?: string
  provider?: string
  baseUrl?: string
  modelId?: string
  maxConcurrentRequests?: number
  enabled?: boolean
  /** Older name of `enabled`. */
  setAsDefault?: boolean
  supportsSequentialImageGeneration?: boolean
  parseAutoSizeFromImagePlan?: boolean
  sendAutoAspectResolutionAsSize?: boolean
  /** Present only when the user typed a new key. */
  apiKey?: string
}

export interface ImageModelProfileList {
  profiles: ImageModelProfile[]
  defaultProfileId: string
}

export interface ImageModelProfileTestResult {
  ok: boolean
  status: number
  latencyMs: number
}

export interface ImageModelIdList {
  models: string[]
}
