/*
 * Resolves the base URLs and origins of the design service and tells whether a URL belongs to it.
 * Each base URL comes from the first non-empty source, then has to pass one shared check of scheme
 * and host. A rejected web URL gives way to the API URL, so both can end up on the same origin.
 */
import { type HostSettings, packagedBuildEnvironment } from './host-settings'
import { isLoopbackHost } from './is-loopback-host'
import { normalizeBaseUrl } from './normalize-base-url'
import { parseUrl } from './parse-url'
import {
  DEFAULT_ALLOWED_API_BASE_URLS,
  DEFAULT_TEST_API_BASE_URL,
  DEFAULT_TEST_WEB_BASE_URL,
} from './service-urls'

export function apiBaseUrl(settings: HostSettings): string {
  // `||` makes an empty string count as unset, like a missing one.
  const url =
    settings.environment.ORVANTA_DESKTOP_API_BASE_URL ||
    packagedBuildEnvironment(settings).apiBaseUrl ||
    DEFAULT_TEST_API_BASE_URL
  // A rejected URL is replaced by the default, not by the next source.
  return isAllowedApiBaseUrl(url, DEFAULT_ALLOWED_API_BASE_URLS)
    ? normalizeBaseUrl(url, DEFAULT_TEST_API_BASE_URL)
    : DEFAULT_TEST_API_BASE_URL
}

export function webBaseUrl(settings: HostSettings): string {
  const url =
    settings.environment.ORVANTA_DESKTOP_WEB_BASE_URL ||
    packagedBuildEnvironment(settings).webBaseUrl ||
    DEFAULT_TEST_WEB_BASE_URL
  return isAllowedApiBaseUrl(url, DEFAULT_ALLOWED_API_BASE_URLS)
    ? normalizeBaseUrl(url, DEFAULT_TEST_WEB_BASE_URL)
    : apiBaseUrl(settings)
}

export function apiBaseOrigin(settings: HostSettings): string {
  return new URL(apiBaseUrl(settings)).origin
}

export function webBaseOrigin(settings: HostSettings): string {
  return new URL(webBaseUrl(settings)).origin
}

/** Whether the URL is on the design service's API or web origin. */
export function isRemoteUrl(settings: HostSettings, url: string): boolean {
  // A URL that does not parse has no origin and so matches neither.
  const origin = parseUrl(url)?.origin
  return origin === apiBaseOrigin(settings) || origin === webBaseOrigin(settings)
}

/** Plain HTTP is allowed only for loopback hosts and the extra URLs. */
function isAllowedApiBaseUrl(rawUrl: string, extra: readonly string[]): boolean {
  const url = parseUrl(rawUrl.trim())
  if (!url) return false
  if (url.protocol === 'https:') return true
  if (url.protocol === 'http:' && isLoopbackHost(url.hostname)) return true
  const normalized = normalizeBaseUrl(rawUrl, rawUrl)
  return extra.some((allowed) => normalizeBaseUrl(allowed, allowed) === normalized)
}
