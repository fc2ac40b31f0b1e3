import { webBaseOrigin, webBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { localStartUrl } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'
import { isPlainPath } from './local-redirect'

const DESKTOP_AUTH_CALLBACK_URL = 'orvanta://auth/login'

/** The deep link that the service opens when the sign-in is complete. */
export function desktopAuthCallbackUrl(path: string, state: string): string {
  return `${DESKTOP_AUTH_CALLBACK_URL}?${new URLSearchParams({ redirect: path, state })}`
}

export function isDesktopAuthCallbackUrl(url: string): boolean {
  const link = parseUrl(url)
  return link?.protocol === 'orvanta:' && link.host === 'auth' && link.pathname === '/login'
}

/** The service's sign-in page, which opens `callbackUrl` afterwards. */
export function remoteLoginUrl(settings: HostSettings, callbackUrl: string): string {
  const url = new URL('/login', webBaseUrl(settings))
  url.searchParams.set('redirect', desktopLoginConfirmPath(callbackUrl))
  return url.href
}

function desktopLoginConfirmPath(callbackUrl: string): string {
  return `/desktop-login?redirect=${encodeURIComponent(callbackUrl)}`
}

/** The local login page, which continues to `path`. */
export function localLoginUrl(settings: HostSettings, path: string): string {
  return `${localStartUrl(settings, '/login')}?${new URLSearchParams({ redirect: path })}`
}

/** Resolves a path on the service's website. Returns undefined if it leaves that origin. */
export function trustedWebPathUrl(settings: HostSettings, path: string): string | undefined {
  const text = path.trim()
  if (!isPlainPath(text)) return undefined
  const url = parseUrl(text, `${webBaseUrl(settings)}/`)
  return url?.origin === webBaseOrigin(settings) ? url.href : undefined
}
