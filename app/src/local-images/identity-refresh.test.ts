import { expect, test } from 'vitest'
import type { DesktopApiResponse } from '../../../contract/api'
import { createIdentityRefresh } from './identity-refresh'
import { LocalImageScheduler } from './local-image-scheduler'

const user = (id: number) => ({ ok: true, status: 200, body: { data: { user: { id } } } })
const failure = (status: number) => ({ ok: false, status, body: null })

/** A queue that last served user 7, and a service that answers when the test says so. */
function openIdentity(apiBaseUrl = 'https://api.example') {
  const scheduler = new LocalImageScheduler({
    readProfile: () => undefined,
    execute: async () => ({ items: [] }),
  })
  scheduler.setActor({ apiOrigin: 'https://api.example', userId: 7 })
  const asked: { answer(response: DesktopApiResponse | Error): void }[] = []
  const identity = createIdentityRefresh(scheduler, {
    apiBaseUrl: () => apiBaseUrl,
    request: ({ path }) =>
      new Promise((resolve, reject) => {
        if (path !== '/api/me') return resolve(failure(500))
        asked.push({ answer: (with_) => (with_ instanceof Error ? reject(with_) : resolve(with_)) })
      }),
  })
  return { scheduler, identity, asked }
}

test.each([
  ['another user', user(8), 8],
  ['a refused session', failure(401), undefined],
  ['nobody', { ok: true, status: 200, body: { data: {} } }, undefined],
  ['a failing service', failure(500), 7],
  ['no connection', new Error('fetch failed'), 7],
  [
    'no connection to another service',
    new Error('fetch failed'),
    undefined,
    'https://other.example',
  ],
])('%s', async (_, answer, userId, apiBaseUrl?: string) => {
  const { scheduler, identity, asked } = openIdentity(apiBaseUrl)
  const refresh = identity.refresh()
  asked[0]!.answer(answer)
  await refresh
  expect(scheduler.actor?.userId).toBe(userId)
})

test('a logout voids the refresh under way, and the next user does not join it', async () => {
  const { scheduler, identity, asked } = openIdentity()
  const before = identity.refresh()
  expect(identity.refresh()).toBe(before)
  identity.logout()
  const after = identity.refresh()
  asked[1]!.answer(user(8))
  await after
  asked[0]!.answer(user(7))
  await before
  expect(scheduler.actor?.userId).toBe(8)
})
