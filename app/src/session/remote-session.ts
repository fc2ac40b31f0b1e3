import type { CookieStore } from '../runtime/desktop-runtime'
import { isJsonObject } from '../schemas/json-object'
import { buildApiUrl } from '../service/api-url'
import { parseResponseBody, readEnvelope } from '../service/response-body'
import { apiBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import type { Cookies } from './cookie-file'
import type { CookieJar, JarVersion } from './cookie-jar'
import { collectSetCookieHeaders, type SetCookie } from './set-cookie'

/** The user's session with the design service, kept as the cookies that the service sets. */
export interface RemoteSession {
  /** The Cookie header for the service, or "". */
  remoteCookieHeader(): Promise<string>
  /** Sends a request with the session's cookies and applies the response's Set-Cookie headers. */
  fetch(url: URL, request?: SessionRequest): Promise<Response>
  hasRemoteSession(): Promise<boolean>
  /** Exchanges a single-use sign-in token for a session. */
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

export interface RemoteSessionDeps {
  readonly settings: HostSettings
  readonly jar: CookieJar
  /** The window's own cookies, a mirror of the jar. */
  readonly cookieStore: CookieStore
}

/** The window stays blank until the session check ends. */
const SESSION_CHECK_TIMEOUT_MS = 10_000

export function createRemoteSession({
  settings,
  jar,
  cookieStore,
}: RemoteSessionDeps): RemoteSession {
  // Resolves once the window's store has caught up with the jar. Store failures are ignored,
  // because requests use the jar.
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
    const since = jar.version()
    // Wait for pending writes, or the store would bring back stale values.
    await mirrored
    jar.mergeStoredCookies(await readStore(), since)
    return cookieHeader(jar.cookies)
  }

  async function applySetCookieHeaders(
    headers: Headers,
    since: JarVersion,
    beginsSession = false,
  ): Promise<void> {
    const cookies = collectSetCookieHeaders(headers)
    if (cookies.length === 0 || !jar.mergeCookieJar(cookies, since, beginsSession)) return
    await mirror(async () => {
      for (const cookie of cookies) await mirrorCookie(cookie).catch(() => {})
    })
  }

  async function mirrorCookie({ name, value, path, removesFromStore }: SetCookie): Promise<void> {
    // Remove first: the old value may have another path, and would be merged back into the jar.
    await removeStored(name)
    if (!removesFromStore) await setStored(name, value, path)
  }

  async function fetchWithSession(url: URL, request: SessionRequest = {}): Promise<Response> {
    const since = jar.version()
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
        signal: AbortSignal.timeout(SESSION_CHECK_TIMEOUT_MS),
      })
      const body = parseResponseBody(await response.text())
      return response.ok && (hasUser(readEnvelope(body).data) || hasUser(body))
    } catch {
      // If the service is unreachable, show the login page, which keeps polling.
      return false
    }
  }

  async function exchangeDesktopAuthToken(token: string): Promise<void> {
    const since = jar.version()
    const response = await fetch(
      buildApiUrl(apiBaseUrl(settings), '/api/auth/desktop-login/exchange'),
      {
        method: 'POST',
        headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
        body: JSON.stringify({ token }),
        redirect: 'manual',
      },
    )
    // The login page keeps polling /api/me; a late response to one of those requests must not end
    // the new session.
    await applySetCookieHeaders(response.headers, since, response.ok)
    const { isError, message } = readEnvelope(parseResponseBody(await response.text()))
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
      jar.clear()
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

// fetch() rejects header values outside Latin-1, so send their UTF-8 bytes as browsers do.
function toHeaderText(value: string): string {
  return /[^\0-\xff]/.test(value) ? Buffer.from(value).toString('latin1') : value
}
