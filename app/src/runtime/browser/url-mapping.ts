/**
 * Browsers cannot load pages from a custom scheme, so the host's `orvanta://app/index` is mapped to
 * `http://app.orvanta.localhost/index`: a secure origin that is stable across launches.
 */
export interface UrlMapping {
  readonly scheme: string
  readonly domain: string
  toBrowser(url: string): string
  toHost(url: string): string
}

export function createUrlMapping(scheme: string): UrlMapping {
  const domain = `${scheme}.localhost`
  const hostForm = new RegExp(`^${scheme}://([a-z0-9-]+)(?=[/?#]|$)`, 'i')
  const browserForm = new RegExp(`^http://([a-z0-9-]+)\\.${scheme}\\.localhost(?=[/?#]|$)`, 'i')
  return {
    scheme,
    domain,
    toBrowser: (url) => url.replace(hostForm, `http://$1.${domain}`),
    toHost: (url) => url.replace(browserForm, `${scheme}://$1`),
  }
}
