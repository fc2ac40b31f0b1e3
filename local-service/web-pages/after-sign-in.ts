const SITE_ORIGIN = 'http://own.invalid'

/**
 * Restricts the post-sign-in redirect to this site or a local dev server, to prevent an open
 * redirect.
 */
export function pageAfterSignIn(redirect: string | null): string {
  if (!redirect || !URL.canParse(redirect, SITE_ORIGIN)) return '/'
  const url = new URL(redirect, SITE_ORIGIN)
  if (url.origin === SITE_ORIGIN) return url.pathname.replace(/^\/+/, '/') + url.search
  const isLocal = url.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname)
  return isLocal ? url.href : '/'
}
