import type { DesktopApiRequest } from '../../../contract/api'
import { idempotencyKey } from '../desktop-client/idempotency-key'

export type EmbedApiRequest = Pick<DesktopApiRequest, 'path' | 'method' | 'headers' | 'body'>

/** The request of a framed page, when it has the form of a call to the service's API. */
export function parseEmbedApiRequest(value: unknown): EmbedApiRequest | undefined {
  if (!isRecord(value)) return undefined
  const { path, method, headers, body } = value
  if (typeof path !== 'string' || !path.startsWith('/api/')) return undefined
  if (method !== undefined && typeof method !== 'string') return undefined
  if (headers === undefined) return { path, method, body }
  if (!isRecord(headers) || Array.isArray(headers)) return undefined
  const texts = Object.entries(headers).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  return { path, method, headers: Object.fromEntries(texts), body }
}

/** Of all calls the layer tool page may make two: who is signed in, and a new layer project. */
export function allowLayerToolEmbedRequest(value: unknown): EmbedApiRequest | undefined {
  const request = parseEmbedApiRequest(value)
  if (!request) return undefined
  const { path, headers, body } = request
  const method = (request.method ?? 'GET').trim().toUpperCase()
  if (method === 'GET' && path === '/api/me') return { path, method }

  if (method !== 'POST' || path !== '/api/v2/layer-projects') return undefined
  const key = idempotencyKey(headers)
  if (!key || !isEmptyObject(body)) return undefined
  return { path, method, headers: { 'Idempotency-Key': key }, body: {} }
}

function isEmptyObject(body: unknown): boolean {
  const value = typeof body === 'string' ? parseJson(body) : body
  return isRecord(value) && !Array.isArray(value) && Object.keys(value).length === 0
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
