import { createHash } from 'node:crypto'
import type { ImageModelProfileRecord } from '../../schemas/image-model-profile'

/**
 * Hashes the settings that affect a profile's requests. Name, limit and enabled flag are excluded,
 * so that changing them does not invalidate queued jobs.
 */
export function profileFingerprint(profile: ImageModelProfileRecord | undefined): string {
  if (!profile) return ''
  const parts = [
    profile.provider,
    profile.baseUrl,
    profile.modelId,
    // This slot was reserved for a plaintext key. Removing it would change stored fingerprints.
    null,
    profile.encryptedApiKey,
    profile.supportsSequentialImageGeneration,
    profile.parseAutoSizeFromImagePlan,
    profile.sendAutoAspectResolutionAsSize,
  ]
  const text = JSON.stringify(parts.map((part) => part ?? null))
  return createHash('sha256').update(text).digest('hex')
}
