/*
 * Adds a style parameter to picture addresses in the object storage. The caller passes the test
 * that decides which addresses qualify.
 */
import { STATIC_BASE_URL, STORAGE_ORIGIN } from './storage-address'

export type ImageStyle = 'static_webp' | 'avatar_webp' | 'ismall_img'

const STYLE_PARAMETER = 'x-oss-process'
const PICTURE = /\.(?:png|jpe?g|webp|avif|heic|heif)$/i
const STATIC_PATH = new URL(STATIC_BASE_URL).pathname

export function isStoragePicture(url: URL): boolean {
  return url.origin === STORAGE_ORIGIN && PICTURE.test(url.pathname)
}

export function isStaticPicture(url: URL): boolean {
  return isStoragePicture(url) && url.pathname.startsWith(`${STATIC_PATH}/`)
}

/** Asks the object storage to deliver the picture in a style; other addresses stay as they are. */
export function withImageStyle(
  value: string,
  style: ImageStyle,
  test: (url: URL) => boolean,
): string {
  if (!/^https?:/i.test(value) || !URL.canParse(value)) return value
  const url = new URL(value)
  // An address that already names a process keeps it, so a second call changes nothing.
  if (!test(url) || url.searchParams.has(STYLE_PARAMETER)) return value
  const hash = value.indexOf('#')
  const address = hash < 0 ? value : value.slice(0, hash)
  const fragment = hash < 0 ? '' : value.slice(hash)
  // The parameter has to stand before the fragment: "a.png?v=1#top" becomes
  // "a.png?v=1&x-oss-process=style/avatar_webp#top".
  const join = address.includes('?') ? '&' : '?'
  return `${address}${join}${STYLE_PARAMETER}=style/${encodeURIComponent(style)}${fragment}`
}
