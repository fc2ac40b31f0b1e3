import type { ImageModelProfile } from '../../../../contract/image-models'
import type { ImageResolutionTier } from '../../../../contract/image-sizes'
import type { GenerationCapabilities } from '../../../api/records/generation-capabilities'

const KEY = 'orvanta.desktop.agent.modelChoice'

/** "server" for the service's default model, or the id of a local image model profile. */
export type ModelChoice = string

export const SERVER_MODEL: ModelChoice = 'server'

export function readModelChoice(): ModelChoice {
  try {
    return localStorage.getItem(KEY) || SERVER_MODEL
  } catch {
    return SERVER_MODEL
  }
}

export function saveModelChoice(choice: ModelChoice): void {
  try {
    localStorage.setItem(KEY, choice)
  } catch {
    // Storage is full or disabled; the choice just does not persist.
  }
}

/** Falls back to the server model if the chosen profile is no longer usable. */
export function usableModelChoice(
  choice: ModelChoice,
  profiles: readonly ImageModelProfile[],
): ModelChoice {
  const usable = profiles.some(
    (profile) => profile.id === choice && isUsableImageModelProfile(profile),
  )
  return usable ? choice : SERVER_MODEL
}

/** Local models are assumed to support any size; the service reports what its model supports. */
export function supports4k(
  choice: ModelChoice,
  capabilities: GenerationCapabilities | undefined,
): boolean {
  return choice !== SERVER_MODEL || capabilities?.supports_4k_resolution === true
}

/** The tier to request: 2K instead of 4K from a model that is known not to support it. */
export function supportedTier(
  tier: ImageResolutionTier,
  choice: ModelChoice,
  capabilities: GenerationCapabilities | undefined,
): ImageResolutionTier {
  return tier === '4K' && capabilities && !supports4k(choice, capabilities) ? '2K' : tier
}

export function isUsableImageModelProfile(profile: ImageModelProfile): boolean {
  return (
    profile.enabled &&
    profile.modelId.trim() !== '' &&
    (profile.hasApiKey || isLoopbackHttpUrl(profile.baseUrl))
  )
}

/** A model served on this machine needs no API key. */
function isLoopbackHttpUrl(text: string): boolean {
  if (!URL.canParse(text)) return false
  const { protocol, hostname } = new URL(text)
  return protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
}
