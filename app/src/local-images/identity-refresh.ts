import * as v from 'valibot'
import type { RemoteService } from '../host-services'
import { readEnvelope } from '../service/response-body'
import type { LocalImageScheduler } from './queue/local-image-scheduler'
import { ownerKey } from './queue/queue-records'

const REQUEST_TIMEOUT_MS = 10_000

const UserSchema = v.object({ id: v.union([v.pipe(v.string(), v.nonEmpty()), v.number()]) })
const WrappedUserSchema = v.object({ user: UserSchema })

/** Keeps the queue's user and concurrency limit in sync with the service. */
export interface IdentityRefresh {
  /** Concurrent calls share one refresh. */
  refresh(): Promise<void>
  logout(): void
}

export function createIdentityRefresh(
  scheduler: LocalImageScheduler,
  service: Pick<RemoteService, 'apiBaseUrl' | 'request'>,
): IdentityRefresh {
  // Logout clears this, so that the next user does not share the previous user's refresh.
  let inFlight: Promise<void> | undefined

  async function verify(isCurrent: () => boolean): Promise<void> {
    const get = (path: string) => service.request({ path, timeoutMs: REQUEST_TIMEOUT_MS })
    try {
      const identity = await get('/api/me')
      if (!isCurrent() || (!identity.ok && identity.status !== 401)) return
      const userId = identity.ok ? readUserId(identity.body) : undefined
      if (userId === undefined) return scheduler.setActor(undefined)
      const actor = { apiOrigin: service.apiBaseUrl(), userId }
      scheduler.setActor(actor)

      const capabilities = await get('/api/generation-capabilities')
      if (capabilities.ok && isCurrent() && scheduler.owns(ownerKey(actor))) {
        scheduler.setActor(actor, readEnvelope(capabilities.body).data)
      }
    } catch {
      // Offline is not signed out: keep the last user, unless the service has changed.
      if (scheduler.actor?.apiOrigin !== service.apiBaseUrl()) scheduler.setActor(undefined)
      scheduler.pump()
    }
  }

  return {
    refresh() {
      if (inFlight) return inFlight
      const refresh: Promise<void> = verify(() => inFlight === refresh).finally(() => {
        if (inFlight === refresh) inFlight = undefined
      })
      inFlight = refresh
      return refresh
    },
    logout() {
      inFlight = undefined
      try {
        scheduler.setActor(undefined)
      } catch (error) {
        // The user is already cleared in memory; a disk error must not fail the sign-out.
        console.error('Saving the image queue after sign-out failed:', error)
      }
    },
  }
}

function readUserId(body: unknown): string | number | undefined {
  const { data } = readEnvelope(body)
  if (v.is(WrappedUserSchema, data)) return data.user.id
  return v.is(UserSchema, data) ? data.id : undefined
}
