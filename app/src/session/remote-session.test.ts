import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MemoryRuntime } from '../runtime/memory/memory-runtime'
import { sendJson, serve } from '../testing/serve'
import { temporaryFolder } from '../testing/temporary-folder'
import { openCookieFile } from './cookie-file'
import { CookieJar } from './cookie-jar'
import { createRemoteSession, type RemoteSession } from './remote-session'

test.each([
  ['a new cookie', ['b=2; Path=/app; HttpOnly'], 'a=1; b=2', ['a', 'b']],
  [
    'a value with "="',
    ['b="x=y"; Expires=Wed, 01 Jan 2031 00:00:00 GMT'],
    'a=1; b="x=y"',
    ['a', 'b'],
  ],
  ['a value with a comma', ['b=u1,exp=1799'], 'a=1; b=u1,exp=1799', ['a', 'b']],
  ['a new value on another path', ['a=2; Path=/api'], 'a=2', ['a']],
  ['a Max-Age of 0', ['a=9; Max-Age=0'], '', []],
  [
    'two cookies in one header',
    ['a=; Expires=Thu, 01 Jan 1970 00:00:00 GMT, b=2; Path=/'],
    'b=2',
    ['b'],
  ],
  ['an expiry in 1969', ['a=3; Expires=Wed, 31 Dec 1969 23:59:59 GMT'], 'a=3', []],
  ['no pair', ['Secure', '=x; Path=/'], 'a=1', ['a']],
])('applies Set-Cookie with %s', async (_, setCookie, header, stored) => {
  const { session, runtime, origin } = await startSession({
    cookies: { a: '1' },
    handler: (response) => response.writeHead(401, { 'Set-Cookie': setCookie }).end(),
  })
  await session.fetch(new URL('/api/any', origin))
  expect(runtime.cookies.entries.map(({ name }) => name)).toEqual(stored)
  expect(await session.remoteCookieHeader()).toBe(header)
})

test('the session is persisted encrypted and written only when it changes', async () => {
  const { session, runtime, file, restart } = await startSession({ cookies: { a: '秘密' } })
  expect(readFileSync(file, 'utf8')).not.toContain('秘密')

  // An embedded frame sets a cookie directly in the window's store.
  await runtime.cookies.set({ ...runtime.cookies.entries[0]!, name: 'b', value: '2' })
  const header = await session.remoteCookieHeader()
  expect(header).toBe(`a=${Buffer.from('秘密').toString('latin1')}; b=2`)
  expect(await restart().remoteCookieHeader()).toBe(header)

  rmSync(file)
  await session.remoteCookieHeader()
  expect(existsSync(file)).toBe(false)
})

test('signing out is not undone by a slow response or cookie read', async () => {
  const waiting: ServerResponse[] = []
  const { session, runtime, origin, file, restart } = await startSession({
    cookies: { sid: 'old' },
    handler: (response) => waiting.push(response),
  })
  const slowRequest = session.fetch(new URL('/api/projects', origin))
  await vi.waitFor(() => expect(waiting).toHaveLength(1))
  const { slowRead, resolveRead } = await beginSlowRead(session, runtime)

  await session.clearDesktopAuthCookies()
  resolveRead()
  waiting[0]!.writeHead(200, { 'Set-Cookie': 'sid=renewed' }).end('{}')
  expect(await slowRead).toBe('')
  await slowRequest
  expect(runtime.cookies.entries).toEqual([])
  expect(existsSync(file)).toBe(false)
  expect(await restart().remoteCookieHeader()).toBe('')
})

test('a slow cookie read does not restore an older value', async () => {
  const { session, runtime, origin } = await startSession({
    cookies: { sid: 'old' },
    handler: (response) => response.writeHead(200, { 'Set-Cookie': 'sid=new' }).end(),
  })
  const { slowRead, resolveRead } = await beginSlowRead(session, runtime)
  await session.fetch(new URL('/api/any', origin))
  resolveRead()
  expect(await slowRead).toBe('sid=new')
})

test('a new session is not ended by the response to an older request', async () => {
  const waiting: ServerResponse[] = []
  const { session, origin } = await startSession({
    cookies: { sid: 'expired' },
    handler: (response, url) =>
      url === '/api/me'
        ? waiting.push(response)
        : response.writeHead(200, { 'Set-Cookie': 'sid=new' }).end('{"data":{}}'),
  })
  const poll = session.fetch(new URL('/api/me', origin))
  await vi.waitFor(() => expect(waiting).toHaveLength(1))
  await session.exchangeDesktopAuthToken('token')
  waiting[0]!.writeHead(401, { 'Set-Cookie': 'sid=; Max-Age=0' }).end()
  await poll
  expect(await session.remoteCookieHeader()).toBe('sid=new')
})

test('without encryption signing out still removes an older session from the disk', async () => {
  const { session, runtime, file } = await startSession({ cookies: { a: '1' } })
  runtime.encryptionIsAvailable = false
  await session.clearDesktopAuthCookies()
  expect(existsSync(file)).toBe(false)
})

test('a session file that can be neither read nor set aside only signs the user out', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const { file, restart } = await startSession({})
  writeFileSync(file, '{"a":')
  mkdirSync(`${file}.unreadable-1970-01-01T00-00-00-000Z`)
  expect(await restart().remoteCookieHeader()).toBe('')
})

test.each([
  ['a user in the data', 200, { data: { user: { id: 7 } } }, true],
  ['a top-level user', 200, { user: { id: 7 } }, true],
  ['no user', 200, { data: {} }, false],
  ['a redirect', 302, { data: { user: { id: 7 } } }, false],
])('%s decides whether the user is signed in', async (_, status, body, isSignedIn) => {
  const { session } = await startSession({
    handler: (response) => sendJson(response, body, status),
  })
  expect(await session.hasRemoteSession()).toBe(isSignedIn)
})

interface Start {
  readonly cookies?: Record<string, string>
  readonly handler?: (response: ServerResponse, url: string) => unknown
}

/** A session restored from a legacy plaintext cookie file. */
async function startSession({ cookies = {}, handler }: Start) {
  const folder = temporaryFolder()
  const file = join(folder, 'remote-api-cookies.json')
  writeFileSync(file, JSON.stringify(cookies))
  const { origin } = await serve(({ url }, response) => handler?.(response, url))
  const environment = { ORVANTA_DESKTOP_API_BASE_URL: origin }
  const settings = { environment, applicationFolder: folder, isPackaged: false }
  const runtime = new MemoryRuntime({ folder })
  const open = (cookieStore = runtime.cookies) =>
    createRemoteSession({
      settings,
      jar: new CookieJar(openCookieFile(file, runtime.encryption)),
      cookieStore,
    })
  const session = open()
  await session.restorePersistedSessionCookies()
  return {
    session,
    runtime,
    origin,
    file,
    restart: () => open(new MemoryRuntime({ folder }).cookies),
  }
}

/** Starts a cookie read that returns the store's current cookies only when released. */
async function beginSlowRead(session: RemoteSession, runtime: MemoryRuntime) {
  const readStore = runtime.cookies.get
  const stored = await readStore('http://service.test/')
  let resolveRead = (): void => {}
  const slowGet = vi.fn(
    () => new Promise<typeof stored>((resolve) => (resolveRead = () => resolve(stored))),
  )
  runtime.cookies.get = slowGet
  const slowRead = session.remoteCookieHeader()
  await vi.waitFor(() => expect(slowGet).toHaveBeenCalled())
  runtime.cookies.get = readStore
  return { slowRead, resolveRead: () => resolveRead() }
}
