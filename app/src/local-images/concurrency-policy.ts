import { isJsonObject } from '../files/json-file-store'
import type { UserConcurrencyPolicy } from './queue-records'

const MAX_CACHE_SECONDS = 24 * 60 * 60

/** The policy in the service's reply; nothing when it names no usable limit. */
export function readPolicy(reply: unknown, now: number): UserConcurrencyPolicy | undefined {
  if (!isJsonObject(reply)) return undefined
  const limit = reply.max_concurrent_image_requests
  if (typeof limit !== 'number' || !Number.isSafeInteger(limit) || limit < 1) return undefined
  const seconds = Number(reply.concurrency_cache_ttl_seconds) || MAX_CACHE_SECONDS
  return {
    limit,
    verifiedAt: now,
    expiresAt: now + Math.min(seconds, MAX_CACHE_SECONDS) * 1000,
    version: reply.concurrency_policy_version,
  }
}

/** How many images a user may make at once; a clock set back ends the trust in a policy too. */
export function userLimit(policy: UserConcurrencyPolicy | undefined, now: number): number {
  return policy && now >= policy.verifiedAt && now < policy.expiresAt ? policy.limit : 1
}
