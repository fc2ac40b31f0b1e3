/**
 * Browsers open no page of a scheme of our own. The host writes `orvanta://app/index`; the browser
 * sees `http://app.orvanta.localhost/index`, a secure origin that stays the same at every start.
 */
export interface PageAddresses {
  readonly scheme: string
  readonly domain: string
  toBrowser(url: string): string
  toHost(url: string): string
}

export function createPageAddresses(scheme: string): PageAddresses {
  const domain = `${scheme}.localhost`
  const hostForm = new RegExp(`^${scheme}://([^/?#]+)`, 'i')
  const browserForm = new RegExp(`^http://([a-z0-9-]+)\\.${scheme}\\.localhost(?=[/?#]|$)`, 'i')
  return {
    scheme,
    domain,
    toBrowser: (url) => url.replace(hostForm, `http://$1.${domain}`),
    toHost: (url) => url.replace(browserForm, `${scheme}://$1`),
  }
}
