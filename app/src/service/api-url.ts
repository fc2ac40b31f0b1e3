import { normalizeBaseUrl } from '../settings/normalize-base-url'
import { DEFAULT_TEST_API_BASE_URL } from '../settings/service-urls'

export type SearchParams = Readonly<Record<string, string | number | boolean | null | undefined>>

function validateApiPath(path: string): string {
  if (!path.startsWith('/api/')) throw new Error('Only /api/* paths can be proxied.')
  if (/[\\\0]/.test(path)) throw new Error('Invalid API path.')
  return path
}

/** Builds the service URL for an API path. Only the base URL's origin is used. */
export function buildApiUrl(baseUrl: string, path: string, searchParams: SearchParams = {}): URL {
  const base = `${normalizeBaseUrl(baseUrl, DEFAULT_TEST_API_BASE_URL)}/`
  const url = new URL(validateApiPath(path), base)
  // Check again after parsing: ".." segments, even encoded ones, can escape "/api/".
  if (!url.pathname.startsWith('/api/')) throw new Error('Invalid API path.')
  for (const [name, value] of Object.entries(searchParams)) {
    if (value !== undefined && value !== null && value !== '') {
      url.searchParams.set(name, String(value))
    }
  }
  return url
}
