import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { ImageModelProfileInput } from '../../../contract/image-models'
import { createJsonFileStore } from '../files/json-file-store'
import type { ImageModelProfileRecord, ImageModels } from '../host-services'
import { modelEndpoint } from '../image-requests/model-endpoint'
import { extractModelIds } from '../image-requests/read-model-reply'
import type { StringEncryption } from '../runtime/desktop-runtime'
import { decryptSecret, encryptSecret } from './api-key'
import { fetchModelJson, type ModelRequest, sendModelRequest } from './fetch-model-json'
import { sanitizeProfileInput } from './profile-input'
import { publicProfile } from './public-profile'
import { loadProfiles } from './stored-profiles'

export interface ImageModelsDeps {
  userDataFolder: string
  encryption: StringEncryption
  /** Called after each save and delete: jobs may wait for a profile or have to be paused. */
  wakeQueue(): void
}

/** The user's own image models, kept in one file with their keys encrypted. */
export function createImageModels({
  userDataFolder,
  encryption,
  wakeQueue,
}: ImageModelsDeps): ImageModels {
  const file = createJsonFileStore(join(userDataFolder, 'image-model-profiles.json'))
  let stored = loadProfiles(file)

  function save(changed: typeof stored): void {
    file.save(changed)
    stored = changed
  }

  function withEnabled(profile: ImageModelProfileRecord) {
    return { ...profile, enabled: profile.enabled ?? profile.id === stored.defaultProfileId }
  }

  function findProfile(profileId: string | undefined) {
    const id = profileId || stored.defaultProfileId
    const profile = stored.profiles.find((candidate) => candidate.id === id)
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
    profiles: stored.profiles.map(publicView),
    defaultProfileId: stored.defaultProfileId,
  })

  /** Asks the typed address for its models, with the typed key or else the stored one. */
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
        // An untouched key keeps its very bytes: queued jobs recognise their profile by them.
        encryptedApiKey: previous?.encryptedApiKey ?? '',
        apiKeyEncoding: previous?.apiKeyEncoding ?? '',
        ...(apiKey && encryptSecret(apiKey, encryption)),
        createdAt: previous?.createdAt ?? now,
        updatedAt: now,
      }
      const profiles = previous
        ? stored.profiles.map((old) => (old.id === profile.id ? profile : old))
        : [...stored.profiles, profile]
      save({ ...stored, profiles })
      wakeQueue()
      return publicView(profile)
    },

    deleteProfile(profileId) {
      const profiles = stored.profiles.filter(({ id }) => id !== profileId)
      if (profiles.length < stored.profiles.length) {
        const { defaultProfileId } = stored
        save({
          profiles,
          defaultProfileId: defaultProfileId === profileId ? '' : defaultProfileId,
        })
      }
      wakeQueue()
      return listProfiles()
    },

    setDefaultProfile(profileId) {
      if (!stored.profiles.some(({ id }) => id === profileId)) {
        throw new Error('图片模型配置不存在。')
      }
      save({ ...stored, defaultProfileId: profileId })
      return listProfiles()
    },

    async testImageModelProfile(input) {
      const request = modelListRequest(input)
      const startedAt = performance.now()
      const response = await sendModelRequest(request)
      const latencyMs = Math.round(performance.now() - startedAt)
      // Nobody reads the body; dropping it frees the connection, and one that broke is free too.
      response.body?.cancel().catch(() => {})
      return { ok: response.ok, status: response.status, latencyMs }
    },

    async listImageModelIds(input) {
      return { models: extractModelIds(await fetchModelJson(modelListRequest(input))) }
    },
  }
}
