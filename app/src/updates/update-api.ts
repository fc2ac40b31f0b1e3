/*
 * Asks the update service which version it offers and reports update events to it. Both requests
 * go to the API origin in `sources` and carry the same identity fields, which are built once per
 * API object. An answer becomes an `UpdatePolicy` only after `readPolicy` has checked its status,
 * feed address and version. Failures reach the caller as rejected promises.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import { optionalField, stringField } from '../schemas/tolerant-fields'
import { readEnvelope } from '../service/response-body'
import { type TrustedSources, trustedUrl } from './trusted-url'
import type { UpdateTarget } from './update-target'

/** The update that the service offers to this installation. */
export interface UpdatePolicy {
  readonly targetVersion: string
  readonly releaseNotes: string
  readonly fileSize: number
  readonly feedUrl: string
  readonly required: boolean
  /** SHA-256 of the package, for platforms whose updater checks no signature. */
  readonly sha256?: string
}

export interface UpdateApi {
  /** Resolves undefined if this version is up to date. */
  fetchPolicy(): Promise<UpdatePolicy | undefined>
  /** `extras` may override the generated event id. */
  reportEvent(
    eventType: string,
    targetVersion: string | undefined,
    extras?: Readonly<Record<string, string>>,
  ): Promise<void>
}

export function createUpdateApi(settings: {
  fetch: typeof fetch
  sources: TrustedSources
  installationId: string
  version: string
  target: UpdateTarget | undefined
}): UpdateApi {
  const { sources } = settings
  // `fetchPolicy` sends these as query parameters and `reportEvent` as body fields, so renaming a
  // key changes both requests.
  const identity = {
    current_version: settings.version,
    platform: settings.target?.platform ?? '',
    architecture: settings.target?.architecture ?? '',
    installation_id: settings.installationId,
  }

  return {
    async fetchPolicy() {
      const url = new URL('/api/desktop/updates/check', sources.apiOrigin)
      url.search = new URLSearchParams(identity).toString()
      const response = await settings.fetch(url, { headers: { Accept: 'application/json' } })
      if (!response.ok) throw new Error(`更新策略检查失败（${response.status}）。`)
      // A response with a success status can still carry an error in its envelope, so both are
      // checked.
      const { data, isError, message } = readEnvelope(await response.json())
      if (isError) throw new Error(message || '更新策略检查失败。')
      return readPolicy(data, sources)
    },

    async reportEvent(eventType, targetVersion, extras) {
      // `extras` is spread last, so its keys win: an `event_id` of `success:abc` replaces the
      // random one. A missing target version is sent as null, because `JSON.stringify` would leave
      // out an undefined field.
      const response = await settings.fetch(
        new URL('/api/desktop/updates/events', sources.apiOrigin),
        {
          method: 'POST',
          headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
          body: JSON.stringify({
            event_id: `${eventType}:${randomUUID()}`,
            event_type: eventType,
            ...identity,
            target_version: targetVersion ?? null,
            ...extras,
          }),
        },
      )
      if (!response.ok) throw new Error(`更新事件上报失败（${response.status}）。`)
    },
  }
}

const UpdateDecisionSchema = v.object({
  status: v.picklist(['up_to_date', 'available', 'required']),
  feed_url: stringField,
  target_version: stringField,
  release_notes: stringField,
  file_size: v.optional(v.unknown()),
  sha256: optionalField(v.string()),
})

/**
 * Returns undefined for `up_to_date` before the feed address and version are checked, so they
 * matter only when there is an offer.
 */
function readPolicy(data: unknown, sources: TrustedSources): UpdatePolicy | undefined {
  const { success, output: decision } = v.safeParse(UpdateDecisionSchema, data)
  if (!success) throw new Error('更新策略返回了未知状态。')
  const { status, sha256 } = decision
  if (status === 'up_to_date') return undefined
  const feedUrl = trustedUrl(decision.feed_url, sources, '更新 feed')
  const targetVersion = decision.target_version
  // Accepts `1.4.0` but not `v1.4.0`, `1.4` or `1.4.0-beta`.
  if (!/^\d+\.\d+\.\d+$/.test(targetVersion)) throw new Error('目标版本号无效。')
  // The size may arrive as a number or as text: '1048576' becomes 1048576, while 'abc' gives NaN
  // and so 0.
  return {
    targetVersion,
    releaseNotes: decision.release_notes,
    fileSize: Number(decision.file_size) || 0,
    feedUrl,
    required: status === 'required',
    sha256,
  }
}
