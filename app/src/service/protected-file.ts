import { apiBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { buildApiUrl } from './api-url'

export const IMAGE_ACCEPT_HEADER =
  'image/avif,image/webp,image/apng,image/svg+xml,image/*,*/*;q=0.8'

const PROTECTED_PATH =
  /^\/(?:variants\/[A-Za-z0-9_-]+\/(?:image|download)|(?:v2\/layer-assets|assets)\/[A-Za-z0-9_-]+\/content)$/

/** The dependencies for reading the service's files and saved images. */
export interface FileSources {
  readonly settings: HostSettings
  remoteCookieHeader(): Promise<string>
  savedImage(generationId: string): { filePath: string; fileName: string } | undefined
}

/** Maps an `orvanta://api` URL to its service path, if it is an allowed one. */
export function protectedApiAssetPathForUrl(url: URL): string | undefined {
  if (url.protocol !== 'orvanta:' || url.host !== 'api') return undefined
  const path = decodeURIComponent(url.pathname)
  return PROTECTED_PATH.test(path) ? `/api${path}` : undefined
}

/**
 * Fetches a protected file with the session. Returns undefined if the URL is not an allowed one.
 */
export async function fetchProtectedApiAsset(
  sources: FileSources,
  url: URL,
  accept = IMAGE_ACCEPT_HEADER,
  signal?: AbortSignal,
): Promise<Response | undefined> {
  const path = protectedApiAssetPathForUrl(url)
  if (!path) return undefined
  const serviceUrl = buildApiUrl(apiBaseUrl(sources.settings), path)
  for (const [name, value] of url.searchParams) serviceUrl.searchParams.append(name, value)
  return fetchFile(serviceUrl, accept, await sources.remoteCookieHeader(), signal)
}

/** fetch() follows redirects and drops the Cookie header when one crosses origins. */
export function fetchFile(
  url: URL,
  accept: string,
  cookie: string,
  signal?: AbortSignal,
): Promise<Response> {
  // No compression: Content-Length is forwarded and must match the bytes.
  const headers = { Accept: accept, 'Accept-Encoding': 'identity' }
  return fetch(url, { headers: cookie ? { ...headers, Cookie: cookie } : headers, signal })
}
