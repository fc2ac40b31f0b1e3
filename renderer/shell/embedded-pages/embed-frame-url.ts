export const EMBED_TOKEN_PARAMETER = 'desktop_embed_token'

/** Scheme, host and port; "" for what has none that a message could come from. */
export function urlOrigin(address: string): string {
  if (!URL.canParse(address)) return ''
  const { origin } = new URL(address)
  return origin === 'null' ? '' : origin
}

/** Where the service's web site shows the page for this frame; "" without a usable address. */
export function embedFrameUrl(webBase: string, path: string, embed: string, token: string): string {
  const base = `${webBase.replace(/\/+$/, '')}/`
  if (!webBase || !URL.canParse(path, base)) return ''
  const url = new URL(path, base)
  url.searchParams.set('desktop_embed', embed)
  url.searchParams.set(EMBED_TOKEN_PARAMETER, token)
  return url.href
}
