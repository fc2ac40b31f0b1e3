import { DesktopApiError } from './desktop-api-error'

/**
 * An id as one segment of a service path. Ids come from the page's address too, where "../" would
 * reach another call; the dot segments survive URL encoding, so they are refused.
 */
export function pathId(id: string): string {
  if (id === '' || id === '.' || id === '..') {
    throw new DesktopApiError('INVALID_ID', '链接中的编号无效。', 400)
  }
  return encodeURIComponent(id)
}
