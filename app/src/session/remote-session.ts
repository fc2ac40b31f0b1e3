import { isJsonObject } from '../files/json-file-store'
import type { CookieStore } from '../runtime/desktop-runtime'
import { buildApiUrl } from '../service/api-url'
import { parseReply, readEnvelope } from '../service/read-reply'
import { apiBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import type { Cookies } from './cookie-file'
import type { CookieJar, JarMoment } from './cookie-jar'
import { collectSetCookies, type SetCookie } from './set-cookie'

/** The user's session with the design service, kept as the cookies that the service sets. */
export interface RemoteSession {
  /** The text of the Cookie header for the service; empty without cookies. */
  remoteCookieHeader(): Promise<string>
  /** Sends a request to the service with the session and keeps what the answer changes in it. */
  fetch(url: URL, request?: SessionRequest): Promise<Response>
  hasRemoteSession(): Promise<boolean>
  /** Turns the one-time token of a sign-in into the session. */
  exchangeDesktopAuthToken(token: string): Promise<void>
  restorePersistedSessionCookies(): Promise<void>
  clearDesktopAuthCookies(): Promise<void>
}

export interface SessionRequest {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string | FormData
  readonly signal?: AbortSignal
}

export interface RemoteSessionParts {
  readonly settings: HostSettings
  readonly jar: CookieJar
  /** The window's own cookies, a mirror of the jar. */
  readonly cookieStore: CookieStore
}

/** The window stays empty for as long as this test takes. */
const SESSION_TEST_MS = 10_000

export function createRemoteSession({
  settings,
  jar,
  cookieStore,
}: RemoteSessionParts): RemoteSession {
  // Done once the store holds every change of the jar; the jar is what requests go by, so a store
  // that fails changes nothing for them.
  let mirrored: Promise<unknown> = Promise.resolve()

  function mirror(change: () => Promise<unknown>): Promise<unknown> {
    mirrored = mirrored.then(change).catch(() => {})
    return mirrored
  }

  function readStore(): Promise<{ name: string; value: string }[]> {
    return cookieStore.get(apiBaseUrl(settings)).catch(() => [])
  }

  function setStored(name: string, value: string, path: string): Promise<void> {
    const url = apiBaseUrl(settings)
    const secure = url.startsWith('https:')
    return cookieStore.set({ url, name, value, path, secure, httpOnly: true })
  }

  function removeStored(name: string): Promise<void> {
    return cookieStore.remove(apiBaseUrl(settings), name)
  }

  async function remoteCookieHeader(): Promise<string> {
    const since = jar.now()
    // Read any earlier, the store would bring back what has just changed.
    await mirrored
    jar.takeStored(await readStore(), since)
    return cookieHeader(jar.cookies)
  }

  async function applySetCookieHeaders(
    headers: Headers,
    since: JarMoment,
    beginsSession = false,
  ): Promise<void> {
    const cookies = collectSetCookies(headers)
    if (cookies.length === 0 || !jar.takeAnswer(cookies, since, beginsSession)) return
    await mirror(async () => {
      for (const cookie of cookies) await mirrorCookie(cookie).catch(() => {})
    })
  }

  function mirrorCookie({ name, value, path, removesFromStore }: SetCookie): Promise<void> {
    return removesFromStore ? removeStored(name) : setStored(name, value, path)
  }

  async function fetchWithSession(url: URL, request: SessionRequest = {}): Promise<Response> {
    const since = jar.now()
    const cookie = await remoteCookieHeader()
    const headers = { Accept: 'application/json', ...request.headers }
    const response = await fetch(url, {
      ...request,
      headers: cookie ? { ...headers, Cookie: cookie } : headers,
      redirect: 'manual',
    })
    await applySetCookieHeaders(response.headers, since)
    return response
  }

  async function hasRemoteSession(): Promise<boolean> {
    try {
      const response = await fetchWithSession(buildApiUrl(apiBaseUrl(settings), '/api/me'), {
        signal: AbortSignal.timeout(SESSION_TEST_MS),
      })
      const reply = parseReply(await response.text())
      return response.ok && (hasUser(readEnvelope(reply).data) || hasUser(reply))
    } catch {
      // Whoever cannot reach the service is shown the login page, which goes on asking.
      return false
    }
  }

  async function exchangeDesktopAuthToken(token: string): Promise<void> {
    const since = jar.now()
    const response = await fetch(
      buildApiUrl(apiBaseUrl(settings), '/api/auth/desktop-login/exchange'),
      {
        method: 'POST',
        headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
        body: JSON.stringify({ token }),
        redirect: 'manual',
      },
    )
    // The login page asks for the user all the while: an answer to an older cookie that comes in
    // late must not end the session that begins here.
    await applySetCookieHeaders(response.headers, since, response.ok)
    const { isError, message } = readEnvelope(parseReply(await response.text()))
    if (!response.ok || isError) throw new Error(message || '桌面端登录授权失败。')
  }

  async function restorePersistedSessionCookies(): Promise<void> {
    const entries = [...jar.cookies].filter(([name, value]) => name && value)
    await mirror(() =>
      Promise.allSettled(entries.map(([name, value]) => setStored(name, value, '/'))),
    )
  }

  async function clearDesktopAuthCookies(): Promise<void> {
    const names = new Set(jar.cookies.keys())
    try {
      jar.empty()
    } finally {
      await mirror(async () => {
        for (const { name } of await readStore()) names.add(name)
        await Promise.allSettled([...names].map(removeStored))
      })
    }
  }

  return {
    remoteCookieHeader,
    fetch: fetchWithSession,
    hasRemoteSession,
    exchangeDesktopAuthToken,
    restorePersistedSessionCookies,
    clearDesktopAuthCookies,
  }
}

function hasUser(value: unknown): boolean {
  return isJsonObject(value) && Boolean(value.user)
}

function cookieHeader(cookies: Cookies): string {
  return [...cookies]
    .filter(([name, value]) => name && value)
    .map(([name, value]) => `${name}=${toHeaderText(value)}`)
    .join('; ')
}

// A page may have set a cookie beyond Latin-1; browsers send its UTF-8 bytes.
function toHeaderText(value: string): string {
  return /[^\0-\xff]/.test(value) ? Buffer.from(value).toString('latin1') : value
}
