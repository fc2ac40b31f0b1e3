/*
 * Sends a web API request and unwraps its data/error envelope. The headers are completed first, so
 * the relay and the direct fetch get the same request. Failures on the direct route surface as
 * ApiError, with status 0 when no response arrived.
 */
import * as v from 'valibot'
import { EnvelopeErrorSchema } from '../client/unwrap-api-envelope'
import { ApiError } from './api-error'
import { relayApiRequestToParent, type WebRequestOptions } from './relay-to-parent'

const WEB_API_BASE: string = import.meta.env.VITE_WEB_API_BASE_URL || ''

/** An API request from a page without the host: relayed if the page is embedded, else direct. */
export async function webApiRequest(
  path: string,
  options: WebRequestOptions = {},
): Promise<unknown> {
  const headers = new Headers(options.headers)
  const isForm = options.body instanceof FormData
  // FormData is left alone because fetch must write its multipart boundary itself.
  if (options.body && !isForm && !headers.has('Content-Type')) {
    headers.set('Content-Type', 'application/json')
  }
  const request = { ...options, headers }
  const relayed = relayApiRequestToParent(path, request)
  // A relayed request that fails rejects here; it is not repeated with fetch.
  if (relayed !== undefined) return relayed

  const response = await fetch(WEB_API_BASE + path, { ...request, credentials: 'include' }).catch(
    () => {
      throw new ApiError('NETWORK_ERROR', '网络连接失败，请检查网络后重试。', 0)
    },
  )
  const body = await readJsonBody(response)
  if (!isEnvelope(body)) {
    const message = response.ok ? '服务返回格式不正确。' : `请求失败（${response.status}）。`
    throw new ApiError('INVALID_RESPONSE', message, response.status)
  }
  // The envelope decides, not the HTTP status: {"data":7,"error":null} yields 7.
  if (!body.error) return body.data
  const { code, message } = v.parse(EnvelopeErrorSchema, body.error)
  throw new ApiError(code, message, response.status)
}

async function readJsonBody(response: Response): Promise<unknown> {
  // A body that is not JSON becomes undefined, which isEnvelope refuses.
  return response.json().catch(() => undefined)
}

function isEnvelope(body: unknown): body is { data?: unknown; error?: unknown } {
  return typeof body === 'object' && body !== null && ('data' in body || 'error' in body)
}
