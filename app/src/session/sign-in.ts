import { randomBytes } from 'node:crypto'
import { isSignedInRoute } from '../../../contract/routes'
import type { HostSettings } from '../settings/host-settings'
import { localStartUrl } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'
import { normalizeLocalAuthRedirectPath } from './local-redirect'
import { desktopAuthCallbackUrl, localLoginUrl, remoteLoginUrl } from './login-urls'
import type { RemoteSession } from './remote-session'

/**
 * Sign-in through the system browser: sends a single-use state and expects it back in a deep link.
 */
export interface SignIn {
  openRemoteLogin(redirectPath: string): Promise<void>
  handleDesktopAuthCallback(url: string): Promise<void>
  /** The page's URL if signed in, otherwise the login page that continues to it. */
  urlForAuthState(path: string): Promise<string>
  /** Returns the window to the local pages after it has reached one of the service's. */
  returnToLocalAfterRemoteLogin(): Promise<void>
}

export interface SignInDeps {
  readonly settings: HostSettings
  readonly session: Pick<RemoteSession, 'hasRemoteSession' | 'exchangeDesktopAuthToken'>
  openExternal(url: string): Promise<void>
  /** `loadPage` and `bringToFront` act on the main window, if there is one. */
  loadPage(url: string): Promise<void>
  bringToFront(): void
  /** The URL of the main window's page, if it shows one. */
  shownUrl(): string | undefined
}

export function createSignIn({
  settings,
  session,
  openExternal,
  loadPage,
  bringToFront,
  shownUrl,
}: SignInDeps): SignIn {
  let pendingExternalAuthState = ''
  let pendingLocalAuthRedirectPath = '/index'
  let authRedirectInProgress = false
  let lastSignIn = Promise.resolve()

  function loginUrl(path: string): string {
    pendingLocalAuthRedirectPath = path
    return localLoginUrl(settings, path)
  }

  async function loadAndFocus(url: string): Promise<void> {
    await loadPage(url)
    bringToFront()
  }

  async function openRemoteLogin(redirectPath: string): Promise<void> {
    pendingLocalAuthRedirectPath = normalizeLocalAuthRedirectPath(redirectPath)
    pendingExternalAuthState = randomBytes(16).toString('hex')
    const link = desktopAuthCallbackUrl(pendingLocalAuthRedirectPath, pendingExternalAuthState)
    await openExternal(remoteLoginUrl(settings, link))
  }

  /** Pages on signed-in routes leave them when the session ends. */
  function showsSignedInPage(): boolean {
    const page = parseUrl(shownUrl() ?? '')
    return page !== undefined && isSignedInRoute(page.pathname)
  }

  async function handleDesktopAuthCallback(url: string): Promise<void> {
    const query = new URL(url).searchParams
    const path = normalizeLocalAuthRedirectPath(
      query.get('redirect') || pendingLocalAuthRedirectPath,
    )
    const token = query.get('token')
    const isExpected = pendingExternalAuthState && query.get('state') === pendingExternalAuthState
    if (isExpected && token) {
      pendingExternalAuthState = ''
      pendingLocalAuthRedirectPath = path
      lastSignIn = signInWithToken(token, path)
      return lastSignIn
    }
    // Keep the pending state, so that the right link still works after a wrong one. A repeated link
    // waits for the sign-in of the first, whose caller handles a failure.
    await lastSignIn.catch(() => {})
    // Loading a page would discard what a signed-in user has typed.
    if (showsSignedInPage()) bringToFront()
    else await loadAndFocus(await urlForAuthState(path))
  }

  async function signInWithToken(token: string, path: string): Promise<void> {
    try {
      await session.exchangeDesktopAuthToken(token)
      await loadAndFocus(localStartUrl(settings, path))
    } catch (error) {
      console.error('Signing in failed:', error)
      await loadAndFocus(loginUrl(path))
    }
  }

  async function urlForAuthState(path: string): Promise<string> {
    const isSignedIn = await session.hasRemoteSession()
    const page = normalizeLocalAuthRedirectPath(path)
    return isSignedIn ? localStartUrl(settings, page) : loginUrl(page)
  }

  async function returnToLocalAfterRemoteLogin(): Promise<void> {
    if (authRedirectInProgress) return
    authRedirectInProgress = true
    try {
      await loadPage(await urlForAuthState(pendingLocalAuthRedirectPath))
    } finally {
      authRedirectInProgress = false
    }
  }

  return {
    openRemoteLogin,
    handleDesktopAuthCallback,
    urlForAuthState,
    returnToLocalAfterRemoteLogin,
  }
}
