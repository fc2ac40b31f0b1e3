import { isSignedInRoute } from '../../../contract/routes'
import { APP_ORIGIN, isAppPage } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'

/** The local page to open after signing in, with its query; anything else gives the first page. */
export function normalizeLocalAuthRedirectPath(value: unknown): string {
  const path = typeof value === 'string' ? value.trim() : ''
  const url = isPlainPath(path) ? parseUrl(path, APP_ORIGIN) : undefined
  return url && isAppPage(url) && isSignedInRoute(url.pathname)
    ? url.pathname + url.search
    : '/index'
}

/** Whether the text names a page of the site that it is resolved against, not another site. */
export function isPlainPath(path: string): boolean {
  return path.startsWith('/') && !path.startsWith('//')
}
