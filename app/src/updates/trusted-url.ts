import { parseUrl } from '../settings/parse-url'

/** Where update files may come from. */
export interface TrustedSources {
  readonly apiOrigin: string
  /** The host names are in lower case. */
  readonly artifactHosts: readonly string[]
}

/** The normalized URL. Throws an error that starts with `label` if it is not trusted. */
export function trustedUrl(rawUrl: string, sources: TrustedSources, label: string): string {
  const url = parseUrl(rawUrl)
  if (!url) throw new Error(`${label}地址无效。`)
  if (url.protocol !== 'https:') throw new Error(`${label}必须使用 HTTPS。`)
  if (url.origin !== sources.apiOrigin && !sources.artifactHosts.includes(url.host)) {
    throw new Error(`${label}来自不受信任的域名。`)
  }
  return url.href
}

/** The origin that update requests go to. */
export function secureOrigin(apiBaseUrl: string): string {
  const url = parseUrl(apiBaseUrl)
  if (url?.protocol !== 'https:') throw new Error('自动更新 API 必须使用 HTTPS。')
  return url.origin
}
