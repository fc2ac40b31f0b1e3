import type { ImageModelProfile } from '../../../contract/image-models'
import type { GenerationCapabilities } from '../../api/records/generation-capabilities'

const KEY = 'orvanta.desktop.agent.modelChoice'

/** "server": the service's default model; else the id of an image model profile of this machine. */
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
    // The choice still holds for this page; only the next start forgets it.
  }
}

/** The choice itself, or the service's model when its profile can no longer be used. */
export function usableModelChoice(
  choice: ModelChoice,
  profiles: readonly ImageModelProfile[],
): ModelChoice {
  const usable = profiles.some(
    (profile) => profile.id === choice && isUsableImageModelProfile(profile),
  )
  return usable ? choice : SERVER_MODEL
}

/** The user's own models are asked for any size; the service says what its model can make. */
export function supports4k(
  choice: ModelChoice,
  capabilities: GenerationCapabilities | undefined,
): boolean {
  return choice !== SERVER_MODEL || capabilities?.supports_4k_resolution === true
}

export function isUsableImageModelProfile(profile: ImageModelProfile): boolean {
  return (
    profile.enabled &&
    profile.modelId.trim() !== '' &&
    (profile.hasApiKey || isLoopbackHttpUrl(profile.baseUrl))
  )
}

/** A model on this machine needs no key. */
function isLoopbackHttpUrl(text: string): boolean {
  if (!URL.canParse(text)) return false
  const { protocol, hostname } = new URL(text)
  return protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
}
