/*
 * Exercises the browser-to-client sign-in against a real local service, then checks redirect
 * filtering directly. The first test follows each redirect by hand and carries cookies from one
 * response to the next, so its steps depend on their order.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type LocalService, startLocalService } from '../start-local-service'
import { pageAfterSignIn } from './after-sign-in'

let service: LocalService

beforeAll(async () => {
  // Port 0 lets the system pick free ports, which is why the tests read the URLs from the service.
  service = await startLocalService({ apiPort: 0, webPort: 0 })
})

afterAll(() => service.close())

function visit(path: string, init: RequestInit = {}) {
  // Manual redirects keep the 303 response itself, so its Location and Set-Cookie headers can be
  // read.
  return fetch(new URL(path, service.webUrl), { redirect: 'manual', ...init })
}

async function exchange(token: string | null) {
  return fetch(`${service.apiUrl}/api/auth/desktop-login/exchange`, {
    method: 'POST',
    body: JSON.stringify({ token }),
  })
}

it('redirects from the sign-in form to the client with a single-use token', async () => {
  const link = 'orvanta://auth/login?redirect=%2Fagent%3Fproject_id%3D7&state=0a1b'
  const desktopPage = `/desktop-login?redirect=${encodeURIComponent(link)}`
  const form = (await visit(desktopPage)).headers.get('location')!
  const wrongPassword = {
    method: 'POST',
    body: new URLSearchParams({ name: 'lin', password: 'x' }),
  }
  expect((await visit(form, wrongPassword)).status).toBe(401)

  const body = new URLSearchParams({ name: 'lin', password: 'orvanta' })
  const signedIn = await visit(form, { method: 'POST', body })
  // Keeps only the name=value part; attributes such as the path do not belong in a Cookie request
  // header.
  const cookie = signedIn.headers.get('set-cookie')!.split(';')[0]!
  const next = await visit(signedIn.headers.get('location')!, { headers: { cookie } })
  // The page escapes each ampersand as &#38;, which must be undone before the link can be parsed.
  const deepLink = /npm start -- '(.+?)'/.exec(await next.text())![1]!.replaceAll('&#38;', '&')
  expect(deepLink).toContain(link)

  const token = new URL(deepLink).searchParams.get('token')
  const session = (await exchange(token)).headers.get('set-cookie')!.split(';')[0]!
  const me = await fetch(`${service.apiUrl}/api/me`, { headers: { cookie: session } })
  expect(me.status).toBe(200)
  // The second exchange of the same token must fail, which proves it is single-use.
  expect((await exchange(token)).status).toBe(401)

  const foreignRedirect = `/desktop-login?redirect=${encodeURIComponent('https://elsewhere.example/')}`
  expect((await visit(foreignRedirect, { headers: { cookie } })).status).toBe(400)
})

it.each([
  ['/desktop-login?redirect=x', '/desktop-login?redirect=x'],
  ['http://127.0.0.1:5174/index', 'http://127.0.0.1:5174/index'],
  ['//elsewhere.example/', '/'],
  ['/\\elsewhere.example/', '/'],
  ['http://own.invalid//elsewhere.example/', '/elsewhere.example/'],
  ['javascript:alert(1)', '/'],
])('redirect %s resolves to %s', (redirect, expected) => {
  expect(pageAfterSignIn(redirect)).toBe(expected)
})
