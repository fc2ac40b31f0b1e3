/*
 * Turns stored picture addresses into ones a page can load, in two steps: find the full address,
 * then let withImageStyle add a style if the given check accepts it. The image functions share
 * resolveStaticPath, which knows the short static paths. Avatars take their own route, because
 * they fall back to the flame logo and may be paths on the service.
 */
import { StaticAssets } from './static-assets'
import { STATIC_BASE_URL } from './storage-address'
import { isStaticPicture, isStoragePicture, withImageStyle } from './with-image-style'

type Address = string | null | undefined

// Short paths that stored records and older pages use for static pictures.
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

/**
 * A blank value gives way to the fallback; if both are blank the result starts from an empty
 * address.
 */
export function staticImageUrl(value: Address, fallback?: Address): string {
  return withImageStyle(resolveStaticPath(value, fallback), 'static_webp', isStaticPicture)
}

export function avatarImageUrl(value: Address, fallback?: Address): string {
  return withImageStyle(resolveStaticPath(value, fallback), 'avatar_webp', isStoragePicture)
}

export function thumbnailImageUrl(value: Address, fallback?: Address): string {
  // Static pictures receive static_webp in the inner call and keep it. Other storage pictures pass
  // through that call unstyled and get ismall_img here.
  return withImageStyle(staticImageUrl(value, fallback), 'ismall_img', isStoragePicture)
}

function resolveStaticPath(value: Address, fallback: Address): string {
  const address = value?.trim() || fallback?.trim() || ''
  if (/^(?:data|blob|https?):/i.test(address)) return address
  // Needs the whole address to match, so a short path with a query is not found.
  const path = ALIASES.get(address)
  if (path) return `${STATIC_BASE_URL}/${path}`
  for (const [prefix, folder] of PREFIX_ALIASES) {
    if (address.startsWith(prefix)) {
      // "/ov-hero/night run.jpg" becomes "frontend/public/ov-hero/night%20run.jpg" under the
      // static base. The rest must not be encoded yet, since encodeURI would turn "%20" into
      // "%2520".
      return `${STATIC_BASE_URL}/${folder}${encodeURI(address.slice(prefix.length))}`
    }
  }
  // Unknown paths are returned as they are.
  return address
}

/** The picture of a user or designer; the flame logo when there is none. */
export function resolveAvatarUrl(
  value: Address,
  { fallback, apiBaseUrl }: { fallback?: Address; apiBaseUrl?: Address } = {},
): string {
  const address = value?.trim() || fallback || StaticAssets.logoFire
  if (/^(?:data|blob):/i.test(address)) return address
  const staticAddress = staticAvatarAddress(address)
  if (staticAddress) return withImageStyle(staticAddress, 'avatar_webp', isStoragePicture)
  if (!address.startsWith('/')) return address
  const base = apiBaseUrl?.trim().replace(/\/$/, '')
  // A path on the service has no meaning without a base, so the result is empty.
  return base ? base + address : ''
}

/**
 * Full web addresses pass unchanged, and withImageStyle decides whether they get a style.
 * "/mock-images/a.png" becomes "designs/images/a.png" under the static base; undefined sends the
 * caller on to its other rules.
 */
function staticAvatarAddress(address: string): string | undefined {
  if (/^https?:/i.test(address)) return address
  if (address === '/logo_fire.png') return `${STATIC_BASE_URL}/frontend/public/logo_fire.png`
  const mock = /^\/mock-(assets|images)\/(.*)$/s.exec(address)
  return mock ? `${STATIC_BASE_URL}/designs/${mock[1]}/${mock[2]}` : undefined
}
