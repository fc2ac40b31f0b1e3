/*
 * Sorts URLs into the classes that the navigation guards act on: pages the window may show,
 * sign-in pages, and addresses for the system's handler.
 */
import { webBaseOrigin } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { isAllowedDevelopmentRendererUrl } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'

const APP_HOSTS = ['app', 'local-image', 'api']
const SAFE_EXTERNAL_SCHEMES = ['https:', 'mailto:', 'tel:']

function isAllowedAppUrl(url: string): boolean {
  const parsed = parseUrl(url)
  return parsed?.protocol === 'orvanta:' && APP_HOSTS.includes(parsed.host)
}

/** Whether the main window may show the URL. */
export function isAllowedRendererUrl(settings: HostSettings, url: string): boolean {
  return isAllowedAppUrl(url) || isAllowedDevelopmentRendererUrl(settings, url)
}

/** Whether the URL is the service's login or registration page. */
export function isRemoteAuthUrl(settings: HostSettings, url: string): boolean {
  const parsed = parseUrl(url)
  return (
    parsed?.origin === webBaseOrigin(settings) && ['/login', '/register'].includes(parsed.pathname)
  )
}

export function isSafeExternalUrl(url: string): boolean {
  // Plain http: is not listed, so such links are not opened externally.
  return SAFE_EXTERNAL_SCHEMES.includes(parseUrl(url)?.protocol ?? '')
}
