/*
 * Relays a renderer's call to the service's API through the session and returns the status with
 * the parsed body. The method is checked first and the path next, in buildApiUrl, so a refused
 * call throws before anything is sent. An HTTP error does not throw: it comes back with `ok`
 * false.
 */
import type { DesktopApiRequest, DesktopApiResponse } from '../../../contract/api'
import type { RemoteSession, SessionRequest } from '../session/remote-session'
import { buildApiUrl } from './api-url'
import { parseResponseBody } from './response-body'

const ALLOWED_API_METHODS = ['GET', 'POST', 'PATCH', 'DELETE']
const ALLOWED_RENDERER_HEADERS = ['idempotency-key']

/** Sends a request to the service's API with the user's session. */
export async function proxyApiRequest(
  session: Pick<RemoteSession, 'fetch'>,
  apiBaseUrl: string,
  request: DesktopApiRequest,
): Promise<DesktopApiResponse> {
  const method = (request.method || 'GET').toUpperCase()
  if (!ALLOWED_API_METHODS.includes(method)) throw new Error(`Unsupported API method: ${method}`)
  const url = buildApiUrl(apiBaseUrl, request.path, request.searchParams)
  const response = await session.fetch(url, {
    method,
    signal: request.timeoutMs ? AbortSignal.timeout(request.timeoutMs) : undefined,
    ...requestContent(request, method),
  })
  const body = parseResponseBody(await response.text())
  return { ok: response.ok, status: response.status, body }
}

function requestContent(
  { headers = {}, body }: DesktopApiRequest,
  method: string,
): Pick<SessionRequest, 'headers' | 'body'> {
  // Names are compared in lower case but forwarded as written. An Authorization or Cookie header
  // from the renderer is dropped here.
  const forwarded = Object.entries(headers).filter(([name]) =>
    ALLOWED_RENDERER_HEADERS.includes(name.toLowerCase()),
  )
  const sent = Object.fromEntries(forwarded)
  // `0` and `false` still count as a body and are serialized, while a string is sent as it stands.
  if (method === 'GET' || body === undefined || body === null) return { headers: sent }
  return {
    headers: { ...sent, 'Content-Type': 'application/json' },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  }
}
