/*
 * Recognises images in the object storage by origin and file extension and adds a style parameter
 * to their URLs. The caller passes the predicate that decides which URLs qualify, so one function
 * can serve static assets alone or a wider set.
 */
import { STATIC_BASE_URL, STORAGE_ORIGIN } from './storage-url'

export type ImageStyle = 'static_webp' | 'avatar_webp' | 'ismall_img'

const STYLE_PARAMETER = 'x-oss-process'
const IMAGE_EXTENSION = /\.(?:png|jpe?g|webp|avif|heic|heif)$/i
const STATIC_PATH = new URL(STATIC_BASE_URL).pathname

export function isStorageImage(url: URL): boolean {
  return url.origin === STORAGE_ORIGIN && IMAGE_EXTENSION.test(url.pathname)
}

export function isStaticImage(url: URL): boolean {
  // The added slash keeps a sibling folder whose name merely starts with the same text from
  // matching.
  return isStorageImage(url) && url.pathname.startsWith(`${STATIC_PATH}/`)
}

/** Adds the object storage's image style parameter; other URLs are returned unchanged. */
export function withImageStyle(
  value: string,
  style: ImageStyle,
  appliesTo: (url: URL) => boolean,
): string {
  if (!/^https?:/i.test(value) || !URL.canParse(value)) return value
  const url = new URL(value)
  if (!appliesTo(url) || url.searchParams.has(STYLE_PARAMETER)) return value
  // The parameter must precede the fragment, which browsers do not send. A URL ending in
  // `a.png?v=1#top` is cut at `#` and then ends in
  // `a.png?v=1&x-oss-process=style/avatar_webp#top`.
  const hash = value.indexOf('#')
  const base = hash < 0 ? value : value.slice(0, hash)
  const fragment = hash < 0 ? '' : value.slice(hash)
  const separator = base.includes('?') ? '&' : '?'
  return `${base}${separator}${STYLE_PARAMETER}=style/${encodeURIComponent(style)}${fragment}`
}
