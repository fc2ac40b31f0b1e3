const OWN = 'http://own.invalid'

/**
 * Where to go after the sign-in: a page of this site, or of a development server on this machine.
 * Anything else could lead a signed-in user to a stranger's page.
 */
export function pageAfterSignIn(wanted: string | null): string {
  if (!wanted || !URL.canParse(wanted, OWN)) return '/'
  const url = new URL(wanted, OWN)
  if (url.origin === OWN) return url.pathname.replace(/^\/+/, '/') + url.search
  const isLocal = url.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname)
  return isLocal ? url.href : '/'
}
