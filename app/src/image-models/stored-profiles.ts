/*
 * Loads the stored image model profiles and repairs the file on the way. Missing presets and
 * concurrency limits are filled in and a dangling default id is cleared. The result is written
 * back if any of this changed something, so a later load of the same file finds it complete.
 */
import { readRecordFile, writeJsonFile } from '../files/json-file-store'
import { type ImageModelProfileRecord, ProfileRecordSchema } from '../schemas/image-model-profile'
import { DEFAULT_MAX_CONCURRENT_REQUESTS } from './profile-input'

/** The content of the profile file. */
export interface StoredProfiles {
  profiles: ImageModelProfileRecord[]
  /** Empty when no profile is the default. */
  defaultProfileId: string
}

const DEFAULT_IMAGE_MODEL_PROFILES = [
  { id: 'preset-openai', name: 'OpenAI', modelId: 'gpt-image-1' },
  { id: 'preset-gemini', name: 'Gemini', modelId: 'gemini-image' },
]

/** Loads the profile file, adding missing presets and the concurrency limit of old records. */
export function ensureDefaultModelProfiles(filePath: string): StoredProfiles {
  const { records: stored, content } = readRecordFile(filePath, 'profiles', ProfileRecordSchema)
  // Presets are matched by id alone: a renamed preset is kept as stored, while a deleted one comes
  // back on the next load.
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
  // An id that matches no profile becomes "", so callers never get a default that is not in the
  // list.
  const defaultProfileId = profiles.find(({ id }) => id === content.defaultProfileId)?.id ?? ''

  // Compares with the content as read. A file without defaultProfileId also counts as incomplete,
  // because "" differs from undefined.
  const isComplete =
    presets.length === 0 &&
    stored.every(({ maxConcurrentRequests }) => maxConcurrentRequests !== undefined) &&
    defaultProfileId === content.defaultProfileId
  const loaded = { profiles, defaultProfileId }
  if (!isComplete) writeJsonFile(filePath, loaded)
  return loaded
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
