import { webApiRequest } from '../api/web/web-api-request'
import { getLayerHost, type LayerRequest } from './layer-host'

export function layerApiRequest(path: string, request: LayerRequest = {}): Promise<unknown> {
  const host = getLayerHost()
  if (host) return host.request(path, request)
  const { body, ...rest } = request
  return webApiRequest(path, { ...rest, body: body === undefined ? null : JSON.stringify(body) })
}

/** A fresh idempotency key; the service applies a request only once per key. */
export function layerIdempotencyKey(operation: string): string {
  return `layer-editor:${operation}:${crypto.randomUUID()}`
}
