import { EMBED_TOKEN_PARAMETER } from '../../api/web/embed-message'

/** The URL's origin; "" if the URL is invalid or its origin is opaque. */
export function urlOrigin(url: string): string {
  if (!URL.canParse(url)) return ''
  const { origin } = new URL(url)
  return origin === 'null' ? '' : origin
}

/** The URL of the embedded page on the service's website; "" without a valid base URL. */
export function embedFrameUrl(webBase: string, path: string, embed: string, token: string): string {
  const base = `${webBase.replace(/\/+$/, '')}/`
  if (!webBase || !URL.canParse(path, base)) return ''
  const url = new URL(path, base)
  url.searchParams.set('desktop_embed', embed)
  url.searchParams.set(EMBED_TOKEN_PARAMETER, token)
  return url.href
}
