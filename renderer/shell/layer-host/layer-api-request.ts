import { webApiRequest } from '../embedded-pages/web-api-request'
import { getLayerHost, type LayerRequest } from './layer-host'

export function layerApiRequest<Data>(path: string, request: LayerRequest = {}): Promise<Data> {
  const host = getLayerHost()
  if (host) return host.request(path, request)
  const { body, ...rest } = request
  return webApiRequest(path, { ...rest, body: body === undefined ? null : JSON.stringify(body) })
}

/** A key for one change; a change that is sent again under its key happens once. */
export function layerIdempotencyKey(operation: string): string {
  return `layer-editor:${operation}:${crypto.randomUUID()}`
}
