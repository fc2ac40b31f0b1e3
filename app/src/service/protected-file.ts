import { apiBaseUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { buildApiUrl } from './api-url'

export const IMAGE_ACCEPT_HEADER =
  'image/avif,image/webp,image/apng,image/svg+xml,image/*,*/*;q=0.8'

const PROTECTED_PATH =
  /^\/(?:variants\/[A-Za-z0-9_-]+\/(?:image|download)|(?:v2\/layer-assets|assets)\/[A-Za-z0-9_-]+\/content)$/

/** What reading the service's files and the images saved on this machine takes. */
export interface FileSources {
  readonly settings: HostSettings
  remoteCookieHeader(): Promise<string>
  savedImage(generationId: string): { filePath: string; fileName: string } | undefined
}

/** The service's path of a protected file that a page names by an `orvanta://api` address. */
export function protectedApiAssetPathForUrl(url: URL): string | undefined {
  if (url.protocol !== 'orvanta:' || url.host !== 'api') return undefined
  const path = decodeURIComponent(url.pathname)
  return PROTECTED_PATH.test(path) ? `/api${path}` : undefined
}

/** The service's answer with the file; nothing when the address names no protected file. */
export async function fetchProtectedApiAsset(
  sources: FileSources,
  url: URL,
  accept = IMAGE_ACCEPT_HEADER,
  signal?: AbortSignal,
): Promise<Response | undefined> {
  const path = protectedApiAssetPathForUrl(url)
  if (!path) return undefined
  const address = buildApiUrl(apiBaseUrl(sources.settings), path)
  for (const [name, value] of url.searchParams) address.searchParams.append(name, value)
  return fetchFile(address, accept, await sources.remoteCookieHeader(), signal)
}

/** The client follows redirects and leaves the cookies behind when one leads to another origin. */
export function fetchFile(
  address: URL,
  accept: string,
  cookie: string,
  signal?: AbortSignal,
): Promise<Response> {
  // The file passes through as it is: its length must be that of the bytes that arrive.
  const headers = { Accept: accept, 'Accept-Encoding': 'identity' }
  return fetch(address, { headers: cookie ? { ...headers, Cookie: cookie } : headers, signal })
}
