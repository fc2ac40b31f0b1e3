import { isLoopbackHost } from '../settings/is-loopback-host'
import { parseUrl } from '../settings/parse-url'

export function isAllowedModelBaseUrl(baseUrl: string): boolean {
  return parseUrl(baseUrl)?.protocol === 'https:' || isLocalModelService(baseUrl)
}

/** Only a model service on this machine works without a key. */
export function requiresApiKeyForModelBaseUrl(baseUrl: string): boolean {
  return !isLocalModelService(baseUrl)
}

function isLocalModelService(baseUrl: string): boolean {
  const url = parseUrl(baseUrl)
  return url?.protocol === 'http:' && isLoopbackHost(url.hostname)
}
