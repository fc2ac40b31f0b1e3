/*
 * Turns stored image paths into loadable URLs and adds the style that suits their use. Short
 * aliases are first expanded to storage URLs, then withImageStyle applies a style if its predicate
 * accepts the URL. Avatars take a separate route, because their paths may also belong to the API
 * service.
 */
import { StaticAssets } from './static-assets'
import { STATIC_BASE_URL } from './storage-url'
import { isStaticImage, isStorageImage, withImageStyle } from './with-image-style'

type OptionalUrl = string | null | undefined

// Short paths that stored records and older pages use for static images.
const ALIASES = new Map(
  [
    'logo_fire.png',
    'logo_white_transparent_512.png',
    'logo_red_transparent_512.png',
    'ov-avatar.svg',
    'ov-portfolio.svg',
    'ov-workbench.svg',
  ].map((name) => [`/${name}`, `frontend/public/${name}`]),
)
const PREFIX_ALIASES = [
  ['/ov-hero/', 'frontend/public/ov-hero/'],
  ['/mock-assets/', 'designs/assets/'],
  ['/mock-images/', 'designs/images/'],
] as const

export function staticImageUrl(value: OptionalUrl, fallback?: OptionalUrl): string {
  return withImageStyle(resolveStaticPath(value, fallback), 'static_webp', isStaticImage)
}

export function avatarImageUrl(value: OptionalUrl, fallback?: OptionalUrl): string {
  return withImageStyle(resolveStaticPath(value, fallback), 'avatar_webp', isStorageImage)
}

/**
 * The static style comes first and is kept, so ismall_img reaches just those storage images that
 * are still unstyled.
 */
export function thumbnailImageUrl(value: OptionalUrl, fallback?: OptionalUrl): string {
  return withImageStyle(staticImageUrl(value, fallback), 'ismall_img', isStorageImage)
}

function resolveStaticPath(value: OptionalUrl, fallback: OptionalUrl): string {
  const url = value?.trim() || fallback?.trim() || ''
  if (/^(?:data|blob|https?):/i.test(url)) return url
  const path = ALIASES.get(url)
  if (path) return `${STATIC_BASE_URL}/${path}`
  for (const [prefix, folder] of PREFIX_ALIASES) {
    if (url.startsWith(prefix)) {
      // Encodes the rest but keeps its slashes: "/ov-hero/night run.jpg" ends in
      // "ov-hero/night%20run.jpg".
      return `${STATIC_BASE_URL}/${folder}${encodeURI(url.slice(prefix.length))}`
    }
  }
  // An unknown path is returned as it is, and so is "" when neither value is given.
  return url
}

/** The avatar URL of a user or designer; the flame logo if there is none. */
export function resolveAvatarUrl(
  value: OptionalUrl,
  { fallback, apiBaseUrl }: { fallback?: OptionalUrl; apiBaseUrl?: OptionalUrl } = {},
): string {
  const url = value?.trim() || fallback || StaticAssets.logoFire
  if (/^(?:data|blob):/i.test(url)) return url
  const staticUrl = staticAvatarUrl(url)
  if (staticUrl) return withImageStyle(staticUrl, 'avatar_webp', isStorageImage)
  if (!url.startsWith('/')) return url
  // Drops one trailing slash, since the path brings its own.
  const base = apiBaseUrl?.trim().replace(/\/$/, '')
  return base ? base + url : ''
}

/**
 * Returns undefined for paths that are not static, which sends resolveAvatarUrl on to the API base
 * URL. "/mock-images/a.png" maps to "designs/images/a.png" without encoding.
 */
function staticAvatarUrl(url: string): string | undefined {
  if (/^https?:/i.test(url)) return url
  if (url === '/logo_fire.png') return `${STATIC_BASE_URL}/frontend/public/logo_fire.png`
  const mock = /^\/mock-(assets|images)\/(.*)$/s.exec(url)
  return mock ? `${STATIC_BASE_URL}/designs/${mock[1]}/${mock[2]}` : undefined
}
