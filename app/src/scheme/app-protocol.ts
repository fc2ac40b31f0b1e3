import type { SchemeRequest } from '../runtime/desktop-runtime'
import { savedImageId } from '../service/image-source'
import { type FileSources, fetchProtectedApiAsset } from '../service/protected-file'
import { rendererRootDir } from '../settings/local-pages'
import { contentSecurityPolicy } from './content-security-policy'
import { rendererFileForUrl } from './renderer-file'
import { response404, serveFile } from './serve-file'

const PASSED_HEADERS = [
  'content-type',
  'content-length',
  'cache-control',
  'etag',
  'last-modified',
  'content-disposition',
]

/** Answers every request of the pages to the application's own scheme. */
export async function answerAppRequest(
  sources: FileSources,
  request: SchemeRequest,
): Promise<Response> {
  const url = new URL(request.url)
  if (url.host === 'api') return proxyProtectedApiAsset(sources, request, url)
  if (url.host === 'local-image') {
    return answerFile(sources.savedImage(savedImageId(url))?.filePath)
  }
  const answer = await answerFile(rendererFileForUrl(rendererRootDir(sources.settings), url))
  answer.headers.set('Content-Security-Policy', contentSecurityPolicy(sources.settings))
  // Built files are named by their content, so the browser may keep them, compiled.
  const isBuilt = answer.ok && url.pathname.startsWith('/assets/')
  answer.headers.set('Cache-Control', isBuilt ? 'max-age=31536000, immutable' : 'no-cache')
  return answer
}

async function answerFile(file: string | undefined): Promise<Response> {
  return file ? serveFile(file) : response404()
}

async function proxyProtectedApiAsset(
  sources: FileSources,
  request: SchemeRequest,
  url: URL,
): Promise<Response> {
  const accept = request.headers.get('accept') ?? undefined
  const answer = await fetchProtectedApiAsset(sources, url, accept, request.signal)
  if (!answer) return response404()
  const { status, statusText } = answer
  return new Response(answer.body, { status, statusText, headers: proxyResponseHeaders(answer) })
}

function proxyResponseHeaders({ headers }: Response): Headers {
  const passed = new Headers()
  for (const name of PASSED_HEADERS) {
    const value = headers.get(name)
    if (value !== null) passed.set(name, value)
  }
  // The client has unpacked the body all the same: the length is that of the packed one.
  if (headers.has('content-encoding')) passed.delete('content-length')
  return passed
}
