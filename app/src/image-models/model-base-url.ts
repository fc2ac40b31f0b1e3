import { isLoopbackHost } from '../settings/is-loopback-host'
import { parseUrl } from '../settings/parse-url'
import { DefiniteFailure } from './definite-failure'

export function isAllowedModelBaseUrl(baseUrl: string): boolean {
  return parseUrl(baseUrl)?.protocol === 'https:' || isLocalModelService(baseUrl)
}

/** fetch() rejects a URL with a user name or password, with an error that shows them. */
export function rejectUrlCredentials(url: string): void {
  const { username, password } = new URL(url)
  if (username || password) throw new DefiniteFailure('图片模型地址不能包含用户名或密码。')
}

/** Only a model service on this machine works without a key. */
export function requiresApiKeyForModelBaseUrl(baseUrl: string): boolean {
  return !isLocalModelService(baseUrl)
}

function isLocalModelService(baseUrl: string): boolean {
  const url = parseUrl(baseUrl)
  return url?.protocol === 'http:' && isLoopbackHost(url.hostname)
}
