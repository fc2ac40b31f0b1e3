/*
 * Sends an API call through the parent window by postMessage and turns the matching reply into a
 * settled promise. The request goes out with the page's token and a fresh request id, and a
 * message listener waits for a reply that repeats both. Reply, error and timeout all end in one
 * cleanup step. Callers must check for undefined synchronously, since that means no message was
 * sent.
 */
import * as v from 'valibot'
import { ApiError } from './api-error'
import { API_REQUEST, API_RESPONSE, EMBED_TOKEN_PARAMETER } from './embed-message'

const RELAY_TIMEOUT_MS = 65_000

/** The subset of `RequestInit` that can be relayed. */
export interface WebRequestOptions {
  method?: string
  headers?: HeadersInit
  body?: BodyInit | null
}

/**
 * Each error field has its own fallback, so an incomplete error object still parses and rejects
 * the request.
 */
const RelayResponseSchema = v.object({
  type: v.literal(API_RESPONSE),
  token: v.string(),
  requestId: v.string(),
  data: v.optional(v.unknown()),
  error: v.nullish(
    v.object({
      code: v.fallback(v.string(), 'DESKTOP_BRIDGE_ERROR'),
      message: v.fallback(v.string(), '桌面端请求失败。'),
      status: v.fallback(v.number(), 0),
    }),
  ),
})

/**
 * Sends the request through the embedding desktop page; returns `undefined` if it must go direct.
 */
export function relayApiRequestToParent(
  path: string,
  { method = 'GET', headers, body }: WebRequestOptions,
): Promise<unknown> | undefined {
  const token = new URLSearchParams(window.location.search).get(EMBED_TOKEN_PARAMETER)
  // FormData cannot be structured-cloned, so postMessage could not carry it.
  if (!token || body instanceof FormData) return undefined

  const requestId = `desktop-${crypto.randomUUID()}`
  // Headers cannot be cloned either, so they become a plain object with lowercase names.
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
    function onMessage(event: MessageEvent) {
      const response = v.safeParse(RelayResponseSchema, event.data)
      if (event.source !== window.parent || !response.success) return
      const { data, error, ...ids } = response.output
      if (ids.token !== token || ids.requestId !== requestId) return
      stop()
      if (error) reject(new ApiError(error.code, error.message, error.status))
      else resolve(data)
    }
    const timer = setTimeout(() => {
      stop()
      reject(new ApiError('DESKTOP_BRIDGE_TIMEOUT', '桌面端登录状态未响应，请重试。', 0))
    }, RELAY_TIMEOUT_MS)
    window.addEventListener('message', onMessage)
    window.parent.postMessage({ type: API_REQUEST, token, requestId, request }, '*')
  })
}
