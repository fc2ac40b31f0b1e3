import { isJsonObject } from '../files/json-file-store'
import type { RemoteService } from '../host-services'
import type { LocalImageScheduler } from './local-image-scheduler'
import { ownerKey } from './queue-records'

const REQUEST_TIMEOUT_MS = 10_000

/** Keeps the queue bound to the signed-in user and to what the service allows that user. */
export interface IdentityRefresh {
  /** Joins a refresh that is under way. */
  refresh(): Promise<void>
  logout(): void
}

export function createIdentityRefresh(
  scheduler: LocalImageScheduler,
  service: Pick<RemoteService, 'apiBaseUrl' | 'request'>,
): IdentityRefresh {
  // A logout takes it away: whoever signs in next must not join a refresh of the user before.
  let underWay: Promise<void> | undefined

  async function verify(isCurrent: () => boolean): Promise<void> {
    const ask = (path: string) => service.request({ path, timeoutMs: REQUEST_TIMEOUT_MS })
    try {
      const identity = await ask('/api/me')
      if (!isCurrent() || (!identity.ok && identity.status !== 401)) return
      const userId = identity.ok ? readUserId(identity.body) : undefined
      if (userId === undefined) return scheduler.setActor(undefined)
      const actor = { apiOrigin: service.apiBaseUrl(), userId }
      scheduler.setActor(actor)

      const capabilities = await ask('/api/generation-capabilities')
      if (capabilities.ok && isCurrent() && scheduler.owns(ownerKey(actor))) {
        scheduler.setActor(actor, readData(capabilities.body))
      }
    } catch {
      // Without a connection the last user of the same service goes on.
      if (scheduler.actor?.apiOrigin !== service.apiBaseUrl()) scheduler.setActor(undefined)
      scheduler.pump()
    }
  }

  return {
    refresh() {
      if (underWay) return underWay
      const refresh: Promise<void> = verify(() => underWay === refresh).finally(() => {
        if (underWay === refresh) underWay = undefined
      })
      underWay = refresh
      return refresh
    },
    logout() {
      underWay = undefined
      try {
        scheduler.setActor(undefined)
      } catch (error) {
        // The queue has let go of the user; a full disk must not keep anybody signed in.
        console.error('The sign-out of the image queue could not be saved', error)
      }
    },
  }
}

function readUserId(body: unknown): string | number | undefined {
  const data = readData(body)
  const user = isJsonObject(data) && isJsonObject(data.user) ? data.user : data
  const id = isJsonObject(user) ? user.id : undefined
  return (typeof id === 'string' && id) || typeof id === 'number' ? id : undefined
}

function readData(body: unknown): unknown {
  return isJsonObject(body) ? body.data : undefined
}
