/*
 * Checks which user the queue holds after a refresh, for several answers to `/api/me`, and after a
 * logout that overtakes one. `openIdentity` wires a real scheduler to a fake service that parks
 * each identity request in `pending`, so a test decides when and in what order the answers arrive.
 * Start a refresh before using `pending`, because its entries appear as requests are made.
 */
import { expect, test } from 'vitest'
import type { DesktopApiResponse } from '../../../contract/api'
import { createIdentityRefresh } from './identity-refresh'
import { LocalImageScheduler } from './queue/local-image-scheduler'

const user = (id: number) => ({ ok: true, status: 200, body: { data: { user: { id } } } })
const failure = (status: number) => ({ ok: false, status, body: null })

/** A queue whose last user had the id 7, and a service whose responses the test controls. */
function openIdentity(apiBaseUrl = 'https://api.example') {
  const scheduler = new LocalImageScheduler({
    readProfile: () => undefined,
    execute: async () => ({ items: [] }),
  })
  scheduler.setActor({ apiOrigin: 'https://api.example', userId: 7 })
  const pending: { respond(response: DesktopApiResponse | Error): void }[] = []
  const identity = createIdentityRefresh(scheduler, {
    apiBaseUrl: () => apiBaseUrl,
    request: ({ path }) =>
      new Promise((resolve, reject) => {
        // The capabilities request fails at once, so `pending` holds one entry for each refresh
        // that was started.
        if (path !== '/api/me') return resolve(failure(500))
        pending.push({
          respond: (outcome) => (outcome instanceof Error ? reject(outcome) : resolve(outcome)),
        })
      }),
  })
  return { scheduler, identity, pending }
}

test.each([
  ['another user', user(8), 8],
  ['a rejected session', failure(401), undefined],
  ['nobody', { ok: true, status: 200, body: { data: {} } }, undefined],
  ['a failing service', failure(500), 7],
  ['no connection', new Error('fetch failed'), 7],
  [
    'no connection to another service',
    new Error('fetch failed'),
    undefined,
    'https://other.example',
  ],
])(
  'a refresh that finds %s leaves the queue with the right user',
  async (_, response, userId, apiBaseUrl?: string) => {
    const { scheduler, identity, pending } = openIdentity(apiBaseUrl)
    const refresh = identity.refresh()
    pending[0]!.respond(response)
    await refresh
    expect(scheduler.actor?.userId).toBe(userId)
  },
)

test('a logout invalidates the pending refresh, and the next user does not share it', async () => {
  const { scheduler, identity, pending } = openIdentity()
  const before = identity.refresh()
  expect(identity.refresh()).toBe(before)
  identity.logout()
  const after = identity.refresh()
  pending[1]!.respond(user(8))
  await after
  // The first user's answer arrives last; without the `isCurrent` check it would put user 7 back
  // in place of 8.
  pending[0]!.respond(user(7))
  await before
  expect(scheduler.actor?.userId).toBe(8)
})
