import { isSignedInRoute } from '../../../contract/routes'
import { parseUrl } from '../settings/parse-url'

const FIRST_PAGE = '/index'
const LONGEST_RESUME_PATH = 2048
/** Any origin that no page can have. */
const PLACEHOLDER_ORIGIN = 'https://resume.invalid'

/** The path with its query when the window may reopen on it, else the first page. */
export function safeResumePath(path: unknown): string {
  const text = typeof path === 'string' ? path.trim() : ''
  if (text === '' || text.length > LONGEST_RESUME_PATH) return FIRST_PAGE
  const url = parseUrl(text, PLACEHOLDER_ORIGIN)
  if (url?.origin !== PLACEHOLDER_ORIGIN || !isSignedInRoute(url.pathname)) return FIRST_PAGE
  return url.pathname + url.search
}
