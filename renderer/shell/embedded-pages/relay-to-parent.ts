/*
 * Sends API requests of an embedded page through the window around it by postMessage. A token in
 * the page's own URL shows that it is embedded. Each relayed call has its own id, listener and
 * timer; the first matching answer or the timeout settles the promise and removes both.
 */
import { ApiError } from './api-error'
import { EMBED_TOKEN_PARAMETER } from './embed-frame-url'
import { API_REQUEST, API_RESPONSE } from './embed-message'

const RELAY_TIMEOUT_MS = 65_000

/** Of the platform's fetch options those that a relayed request may carry too. */
export interface WebRequestOptions {
  method?: string
  headers?: HeadersInit
  body?: BodyInit | null
}

interface RelayAnswer {
  type?: unknown
  token?: unknown
  requestId?: unknown
  data?: unknown
  error?: { code?: unknown; message?: unknown; status?: unknown } | null
}

/** Hands the request to the desktop page around this one; nothing when it must go out directly. */
export function relayApiRequestToParent(
  path: string,
  { method = 'GET', headers, body }: WebRequestOptions,
): Promise<unknown> | undefined {
  const token = new URLSearchParams(window.location.search).get(EMBED_TOKEN_PARAMETER)
  // FormData cannot be cloned, so postMessage would throw on it.
  if (!token || body instanceof FormData) return undefined

  const requestId = `desktop-${crypto.randomUUID()}`
  // A Headers object cannot be cloned either, so the headers become a plain object with lower-case
  // names.
  const request = {
    path,
    method,
    headers: Object.fromEntries(new Headers(headers)),
    body: body ?? undefined,
  }
  return new Promise((resolve, reject) => {
    const stop = () => {
      window.removeEventListener('message', onMessage)
      clearTimeout(timer)
    }
    function onMessage({ source, data }: MessageEvent<RelayAnswer | null>) {
      if (source !== window.parent || data?.type !== API_RESPONSE) return
      // Several requests can wait at once, each with its own listener, so an answer with another
      // id is left to the others.
      if (data.token !== token || data.requestId !== requestId) return
      stop()
      if (data.error) reject(relayedError(data.error))
      else resolve(data.data)
    }
    const timer = setTimeout(() => {
      stop()
      reject(new ApiError('DESKTOP_BRIDGE_TIMEOUT', '桌面端登录状态未响应，请重试。', 0))
    }, RELAY_TIMEOUT_MS)
    window.addEventListener('message', onMessage)
    window.parent.postMessage({ type: API_REQUEST, token, requestId, request }, '*')
  })
}

/**
 * The fields arrive unchecked, and one of the wrong type gets its default: a status of '409'
 * becomes 0.
 */
function relayedError({ code, message, status }: NonNullable<RelayAnswer['error']>): ApiError {
  return new ApiError(
    typeof code === 'string' ? code : 'DESKTOP_BRIDGE_ERROR',
    typeof message === 'string' ? message : '桌面端请求失败。',
    typeof status === 'number' ? status : 0,
  )
}
