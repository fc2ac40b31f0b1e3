import { isSignedInRoute } from '../../../contract/routes'
import { parseUrl } from '../settings/parse-url'

const HOME_PATH = '/index'
const MAX_RESUME_PATH_LENGTH = 2048
/** A reserved origin, used only to parse relative paths. */
const PLACEHOLDER_ORIGIN = 'https://resume.invalid'

/** The path and query if the window may reopen there, otherwise the home page. */
export function safeResumePath(path: unknown): string {
  const text = typeof path === 'string' ? path.trim() : ''
  if (text === '' || text.length > MAX_RESUME_PATH_LENGTH) return HOME_PATH
  const url = parseUrl(text, PLACEHOLDER_ORIGIN)
  if (url?.origin !== PLACEHOLDER_ORIGIN || !isSignedInRoute(url.pathname)) return HOME_PATH
  return url.pathname + url.search
}
