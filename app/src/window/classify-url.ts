import { apiBaseOrigin, webBaseOrigin } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { configuredDevelopmentRendererUrl } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'

const APP_HOSTS = ['app', 'local-image', 'api']
const SAFE_EXTERNAL_SCHEMES = ['https:', 'mailto:', 'tel:']

export function isAllowedAppUrl(url: string): boolean {
  const parsed = parseUrl(url)
  return parsed?.protocol === 'orvanta:' && APP_HOSTS.includes(parsed.host)
}

export function isAllowedDevelopmentRendererUrl(settings: HostSettings, url: string): boolean {
  const origin = configuredDevelopmentRendererUrl(settings)?.origin
  return origin !== undefined && parseUrl(url)?.origin === origin
}

/** Whether the main window may show the address. */
export function isAllowedRendererUrl(settings: HostSettings, url: string): boolean {
  return isAllowedAppUrl(url) || isAllowedDevelopmentRendererUrl(settings, url)
}

/** Whether the address belongs to the design service: its API or its web pages. */
export function isRemoteUrl(settings: HostSettings, url: string): boolean {
  const origin = parseUrl(url)?.origin
  return origin === apiBaseOrigin(settings) || origin === webBaseOrigin(settings)
}

/** Whether the address is one of the service's own pages for signing in. */
export function isRemoteAuthUrl(settings: HostSettings, url: string): boolean {
  const parsed = parseUrl(url)
  return (
    parsed?.origin === webBaseOrigin(settings) && ['/login', '/register'].includes(parsed.pathname)
  )
}

export function isSafeExternalUrl(url: string): boolean {
  return SAFE_EXTERNAL_SCHEMES.includes(parseUrl(url)?.protocol ?? '')
}
