import * as v from 'valibot'
import type { UserConcurrencyPolicy } from './queue-records'

const MAX_CACHE_SECONDS = 24 * 60 * 60

const CapabilitiesSchema = v.object({
  max_concurrent_image_requests: v.pipe(v.number(), v.safeInteger(), v.minValue(1)),
  concurrency_cache_ttl_seconds: v.optional(v.unknown()),
  concurrency_policy_version: v.optional(v.unknown()),
})

/** Reads the policy from the generation capabilities, or undefined if they have no valid limit. */
export function readPolicy(capabilities: unknown, now: number): UserConcurrencyPolicy | undefined {
  if (!v.is(CapabilitiesSchema, capabilities)) return undefined
  const seconds = Number(capabilities.concurrency_cache_ttl_seconds) || MAX_CACHE_SECONDS
  return {
    limit: capabilities.max_concurrent_image_requests,
    verifiedAt: now,
    expiresAt: now + Math.min(seconds, MAX_CACHE_SECONDS) * 1000,
    version: capabilities.concurrency_policy_version,
  }
}

/** The user's concurrency limit: 1 if the policy is missing, expired, or the clock was set back. */
export function userLimit(policy: UserConcurrencyPolicy | undefined, now: number): number {
  return policy && now >= policy.verifiedAt && now < policy.expiresAt ? policy.limit : 1
}
