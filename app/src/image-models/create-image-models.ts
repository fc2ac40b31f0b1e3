import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { ImageModelProfileInput } from '../../../contract/image-models'
import { writeJsonFile } from '../files/json-file-store'
import type { ImageModels } from '../host-services'
import { modelEndpoint } from '../image-requests/model-endpoint'
import { extractModelIds } from '../image-requests/model-response'
import type { StringEncryption } from '../runtime/desktop-runtime'
import type { ImageModelProfileRecord } from '../schemas/image-model-profile'
import { decryptSecret, encryptSecret } from './api-key'
import { fetchModelJson, type ModelRequest, sendModelRequest } from './fetch-model-json'
import { sanitizeProfileInput } from './profile-input'
import { publicProfile } from './public-profile'
import { ensureDefaultModelProfiles } from './stored-profiles'

export interface ImageModelsDeps {
  userDataFolder: string
  encryption: StringEncryption
  /** Called after each save and delete, since queued jobs may now have to start or pause. */
  wakeQueue(): void
}

/** The user's own image models, kept in one file with their keys encrypted. */
export function createImageModels({
  userDataFolder,
  encryption,
  wakeQueue,
}: ImageModelsDeps): ImageModels {
  const filePath = join(userDataFolder, 'image-model-profiles.json')
  let modelProfileStore = ensureDefaultModelProfiles(filePath)

  function saveModelProfileStore(changed: typeof modelProfileStore): void {
    writeJsonFile(filePath, changed)
    modelProfileStore = changed
  }

  function withEnabled(profile: ImageModelProfileRecord) {
    return {
      ...profile,
      enabled: profile.enabled ?? profile.id === modelProfileStore.defaultProfileId,
    }
  }

  function findProfile(profileId: string | undefined) {
    const id = profileId || modelProfileStore.defaultProfileId
    const profile = modelProfileStore.profiles.find((candidate) => candidate.id === id)
    return profile && withEnabled(profile)
  }

  function storedProfileOf({ id }: ImageModelProfileInput) {
    const storedId = id?.trim()
    return storedId ? findProfile(storedId) : undefined
  }

  const readApiKey = (profile: ImageModelProfileRecord) => decryptSecret(profile, encryption)

  const publicView = (profile: ImageModelProfileRecord) =>
    publicProfile(withEnabled(profile), readApiKey(profile))

  const listProfiles = () => ({
    profiles: modelProfileStore.profiles.map(publicView),
    defaultProfileId: modelProfileStore.defaultProfileId,
  })

  /** Builds the model list request from the form's URL and key, falling back to the stored key. */
  function modelListRequest(input: ImageModelProfileInput): ModelRequest {
    const profile = storedProfileOf(input)
    const { baseUrl, apiKey } = sanitizeProfileInput(input, profile)
    return {
      url: modelEndpoint(baseUrl, '/v1/models'),
      apiKey: apiKey || (profile ? readApiKey(profile) : ''),
    }
  }

  return {
    listProfiles,
    findProfile,
    readApiKey,

    saveProfile(input) {
      const previous = storedProfileOf(input)
      const { apiKey, ...fields } = sanitizeProfileInput(input, previous)
      const now = new Date().toISOString()
      const profile: ImageModelProfileRecord = {
        ...fields,
        id: fields.id ?? randomUUID(),
        // Keep an unchanged key's ciphertext: it is part of the profile fingerprint of queued jobs.
        encryptedApiKey: previous?.encryptedApiKey ?? '',
        apiKeyEncoding: previous?.apiKeyEncoding ?? '',
        ...(apiKey && encryptSecret(apiKey, encryption)),
        createdAt: previous?.createdAt ?? now,
        updatedAt: now,
      }
      const profiles = previous
        ? modelProfileStore.profiles.map((old) => (old.id === profile.id ? profile : old))
        : [...modelProfileStore.profiles, profile]
      saveModelProfileStore({ ...modelProfileStore, profiles })
      wakeQueue()
      return publicView(profile)
    },

    deleteProfile(profileId) {
      const profiles = modelProfileStore.profiles.filter(({ id }) => id !== profileId)
      if (profiles.length < modelProfileStore.profiles.length) {
        const { defaultProfileId } = modelProfileStore
        saveModelProfileStore({
          profiles,
          defaultProfileId: defaultProfileId === profileId ? '' : defaultProfileId,
        })
      }
      wakeQueue()
      return listProfiles()
    },

    setDefaultProfile(profileId) {
      if (!modelProfileStore.profiles.some(({ id }) => id === profileId)) {
        throw new Error('图片模型配置不存在。')
      }
      saveModelProfileStore({ ...modelProfileStore, defaultProfileId: profileId })
      return listProfiles()
    },

    async testImageModelProfile(input) {
      const request = modelListRequest(input)
      const startedAt = performance.now()
      const response = await sendModelRequest(request)
      const latencyMs = Math.round(performance.now() - startedAt)
      // Cancel the unread body to free the connection. A failure means it is already closed.
      response.body?.cancel().catch(() => {})
      return { ok: response.ok, status: response.status, latencyMs }
    },

    async listImageModelIds(input) {
      return { models: extractModelIds(await fetchModelJson(modelListRequest(input))) }
    },
  }
}
