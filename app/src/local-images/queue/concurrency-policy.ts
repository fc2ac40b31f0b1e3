import { isJsonObject } from '../../files/json-file-store'
import type { UserConcurrencyPolicy } from './queue-records'

const MAX_CACHE_SECONDS = 24 * 60 * 60

/** Reads the policy from the generation capabilities, or undefined if they have no valid limit. */
export function readPolicy(capabilities: unknown, now: number): UserConcurrencyPolicy | undefined {
  if (!isJsonObject(capabilities)) return undefined
  const limit = capabilities.max_concurrent_image_requests
  if (typeof limit !== 'number' || !Number.isSafeInteger(limit) || limit < 1) return undefined
  const seconds = Number(capabilities.concurrency_cache_ttl_seconds) || MAX_CACHE_SECONDS
  return {
    limit,
    verifiedAt: now,
    expiresAt: now + Math.min(seconds, MAX_CACHE_SECONDS) * 1000,
    version: capabilities.concurrency_policy_version,
  }
}

/** The user's concurrency limit: 1 if the policy is missing, expired, or the clock was set back. */
export function userLimit(policy: UserConcurrencyPolicy | undefined, now: number): number {
  return policy && now >= policy.verifiedAt && now < policy.expiresAt ? policy.limit : 1
}
