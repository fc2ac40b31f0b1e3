import { createHash } from 'node:crypto'
import type { ImageModelProfileRecord } from '../host-services'

/**
 * Tells whether a job still meets the profile it was queued for. Name, limit and switch-off are
 * left out, so that changing them disturbs no waiting job.
 */
export function profileFingerprint(profile: ImageModelProfileRecord | undefined): string {
  if (!profile) return ''
  const parts = [
    profile.provider,
    profile.baseUrl,
    profile.modelId,
    // The place of a key in clear; no record holds one.
    null,
    profile.encryptedApiKey,
    profile.supportsSequentialImageGeneration,
    profile.parseAutoSizeFromImagePlan,
    profile.sendAutoAspectResolutionAsSize,
  ]
  const text = JSON.stringify(parts.map((part) => part ?? null))
  return createHash('sha256').update(text).digest('hex')
}
