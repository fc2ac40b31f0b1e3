/*
 * Answers requests for the `orvanta:` scheme by choosing on the URL's host. `api` is proxied to
 * the service with the session's cookie, `local-image` is read from disk by its saved id, and
 * anything else is looked up in the renderer folder, where a host other than `app` ends as a 404.
 * Proxied files and saved images get the sandboxing policy, while local pages get the one built
 * from the settings.
 */
import type { DesktopRuntime, SchemeRequest } from '../runtime/desktop-runtime'
import { savedImageId } from '../service/image-source'
import { type FileSources, fetchProtectedApiAsset } from '../service/protected-file'
import { rendererRootDir } from '../settings/local-pages'
import { contentSecurityPolicy, UNTRUSTED_CONTENT_POLICY } from './content-security-policy'
import { rendererFileForUrl } from './renderer-file'
import { response404, serveFile } from './serve-file'

const FORWARDED_HEADERS = [
  'content-type',
  'content-length',
  'cache-control',
  'etag',
  'last-modified',
  'content-disposition',
]

export function registerAppProtocol(runtime: DesktopRuntime, sources: FileSources): void {
  runtime.handleScheme('orvanta', (request) => handleAppRequest(sources, request))
}

/** Serves `orvanta://` URLs: the built pages, saved images and the service's protected files. */
export async function handleAppRequest(
  sources: FileSources,
  request: SchemeRequest,
): Promise<Response> {
  const url = new URL(request.url)
  if (url.host === 'api') return proxyProtectedApiAsset(sources, request, url)
  if (url.host === 'local-image') {
    // An unknown id leaves the path undefined, which fileResponse turns into a 404.
    const image = await fileResponse(sources.savedImage(savedImageId(url))?.filePath)
    if (image.ok) image.headers.set('Content-Security-Policy', UNTRUSTED_CONTENT_POLICY)
    return image
  }
  const response = await fileResponse(rendererFileForUrl(rendererRootDir(sources.settings), url))
  response.headers.set('Content-Security-Policy', contentSecurityPolicy(sources.settings))
  // Built assets have content hashes in their names, so they can be cached forever.
  const isBuilt = response.ok && url.pathname.startsWith('/assets/')
  // A missing file under `/assets/` gets `no-cache`, because `response.ok` is false, so the 404 is
  // not kept for a year.
  response.headers.set('Cache-Control', isBuilt ? 'max-age=31536000, immutable' : 'no-cache')
  return response
}

async function fileResponse(file: string | undefined): Promise<Response> {
  return file ? serveFile(file) : response404()
}

async function proxyProtectedApiAsset(
  sources: FileSources,
  request: SchemeRequest,
  url: URL,
): Promise<Response> {
  const accept = request.headers.get('accept') ?? undefined
  // Passing the page's signal on means that a cancelled request also stops the fetch from the
  // service.
  const response = await fetchProtectedApiAsset(sources, url, accept, request.signal)
  if (!response) return response404()
  const { status, statusText } = response
  return new Response(response.body, {
    status,
    statusText,
    headers: proxyResponseHeaders(response),
  })
}

function proxyResponseHeaders({ headers }: Response): Headers {
  // The headers are built from a list instead of copied, so anything not named in it, such as
  // Set-Cookie, stays out of the page's reach.
  const forwarded = new Headers({ 'Content-Security-Policy': UNTRUSTED_CONTENT_POLICY })
  for (const name of FORWARDED_HEADERS) {
    const value = headers.get(name)
    if (value !== null) forwarded.set(name, value)
  }
  // fetch() decompressed the body, so the upstream Content-Length is wrong.
  if (headers.has('content-encoding')) forwarded.delete('content-length')
  return forwarded
}
