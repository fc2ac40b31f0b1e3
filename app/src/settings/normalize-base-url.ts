import { parseUrl } from './parse-url'
import { PUBLIC_API_BASE_URL } from './service-urls'

/** The URL, or else the fallback, without query, fragment and trailing slashes. */
export function normalizeBaseUrl(rawUrl: string, fallback: string): string {
  const url = parseUrl(rawUrl.trim()) ?? parseUrl(fallback)
  if (!url) return PUBLIC_API_BASE_URL
  url.search = ''
  url.hash = ''
  return url.href.replace(/\/+$/, '')
}
