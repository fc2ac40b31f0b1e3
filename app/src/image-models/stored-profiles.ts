import { isJsonObject, type JsonFileStore } from '../files/json-file-store'
import type { ImageModelProfileRecord } from '../host-services'
import { DEFAULT_MAX_CONCURRENT_REQUESTS } from './profile-input'

/** The whole content of the profile file. */
export interface StoredProfiles {
  profiles: ImageModelProfileRecord[]
  /** Empty when no profile is the default. */
  defaultProfileId: string
}

const DEFAULT_IMAGE_MODEL_PROFILES = [
  { id: 'preset-openai', name: 'OpenAI', modelId: 'gpt-image-1' },
  { id: 'preset-gemini', name: 'Gemini', modelId: 'gemini-image' },
]

/** Reads the file and adds what it lacks: the presets, and the limit of older records. */
export function loadProfiles(file: JsonFileStore): StoredProfiles {
  const content = file.load()
  const stored = readProfiles(content.profiles)
  const presets = DEFAULT_IMAGE_MODEL_PROFILES.filter(
    ({ id }) => !stored.some((profile) => profile.id === id),
  ).map(presetProfile)
  const profiles = [
    ...presets,
    ...stored.map((profile) => ({
      ...profile,
      maxConcurrentRequests: profile.maxConcurrentRequests ?? DEFAULT_MAX_CONCURRENT_REQUESTS,
    })),
  ]
  const defaultProfileId = profiles.find(({ id }) => id === content.defaultProfileId)?.id ?? ''

  const isComplete =
    presets.length === 0 &&
    stored.every(({ maxConcurrentRequests }) => maxConcurrentRequests !== undefined) &&
    defaultProfileId === content.defaultProfileId
  const loaded = { profiles, defaultProfileId }
  if (!isComplete) file.save(loaded)
  return loaded
}

function readProfiles(value: unknown): ImageModelProfileRecord[] {
  if (!Array.isArray(value)) return []
  return value.filter((item) => isJsonObject(item) && typeof item.id === 'string')
}

function presetProfile(preset: { id: string; name: string; modelId: string }) {
  const now = new Date().toISOString()
  return {
    ...preset,
    provider: 'OpenAI Compatible',
    baseUrl: 'http://127.0.0.1:8000',
    maxConcurrentRequests: DEFAULT_MAX_CONCURRENT_REQUESTS,
    enabled: false,
    supportsSequentialImageGeneration: false,
    parseAutoSizeFromImagePlan: true,
    sendAutoAspectResolutionAsSize: false,
    encryptedApiKey: '',
    apiKeyEncoding: '' as const,
    createdAt: now,
    updatedAt: now,
  }
}
