import { normalizeBaseUrl } from '../settings/normalize-base-url'

/** Joins the base URL and the endpoint with exactly one "/v1" between them. */
export function modelEndpoint(baseUrl: string, endpoint: string): string {
  const url = new URL(normalizeBaseUrl(baseUrl, baseUrl))
  const base = url.pathname.replace(/\/+$/, '')
  const rest = endpoint.replace(/^\/+/, '').replace(/^v1\//, '')
  url.pathname = base.endsWith('/v1')
    ? `${base}/${rest}`
    : `${base}/v1/${rest}`.replace(/\/+/g, '/')
  return url.href
}
