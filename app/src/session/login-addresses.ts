import { webBaseOrigin, webBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { localStartUrl } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'
import { isPlainPath } from './local-redirect'

const DESKTOP_AUTH_CALLBACK_URL = 'orvanta://auth/login'

/** The link by which the service's web pages hand a finished sign-in back to the application. */
export function desktopAuthCallbackUrl(path: string, state: string): string {
  return `${DESKTOP_AUTH_CALLBACK_URL}?${new URLSearchParams({ redirect: path, state })}`
}

export function isDesktopAuthCallbackUrl(url: string): boolean {
  const link = parseUrl(url)
  return link?.protocol === 'orvanta:' && link.host === 'auth' && link.pathname === '/login'
}

/** The service's web page for signing in, which then opens the link. */
export function remoteLoginUrl(settings: HostSettings, callbackUrl: string): string {
  const url = new URL('/login', webBaseUrl(settings))
  url.searchParams.set('redirect', desktopLoginConfirmPath(callbackUrl))
  return url.href
}

function desktopLoginConfirmPath(callbackUrl: string): string {
  return `/desktop-login?redirect=${encodeURIComponent(callbackUrl)}`
}

/** The application's own login page, which leads on to the path. */
export function localLoginUrl(settings: HostSettings, path: string): string {
  return `${localStartUrl(settings, '/login')}?${new URLSearchParams({ redirect: path })}`
}

/** The address of a page of the service's web site; nothing when the path leads elsewhere. */
export function trustedWebPathUrl(settings: HostSettings, path: unknown): string | undefined {
  const text = typeof path === 'string' ? path.trim() : ''
  if (!isPlainPath(text)) return undefined
  const url = parseUrl(text, `${webBaseUrl(settings)}/`)
  return url?.origin === webBaseOrigin(settings) ? url.href : undefined
}
