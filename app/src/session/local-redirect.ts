import { isSignedInRoute } from '../../../contract/routes'
import { APP_ORIGIN, isAppPage } from '../settings/local-pages'
import { parseUrl } from '../settings/parse-url'

/** The local path and query to open after sign-in. Anything not allowed becomes "/index". */
export function normalizeLocalAuthRedirectPath(value: string): string {
  const path = value.trim()
  const url = isPlainPath(path) ? parseUrl(path, APP_ORIGIN) : undefined
  return url && isAppPage(url) && isSignedInRoute(url.pathname)
    ? url.pathname + url.search
    : '/index'
}

/** Whether the value is an absolute path rather than a URL or a protocol-relative one. */
export function isPlainPath(path: string): boolean {
  return path.startsWith('/') && !path.startsWith('//')
}
