import { isRemoteUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { TRUSTED_STORAGE_DOMAINS } from '../settings/service-urls'
import { protectedApiAssetPathForUrl } from './protected-file'

/**
 * The only sources that the host reads images from. "saved" is `orvanta://local-image` and
 * "protected" is `orvanta://api`.
 */
export type ImageSource = 'saved' | 'protected' | 'service' | 'storage'

export function classifyImageSource(settings: HostSettings, url: URL): ImageSource | undefined {
  if (url.protocol === 'orvanta:') {
    if (url.host === 'local-image') return 'saved'
    return protectedApiAssetPathForUrl(url) ? 'protected' : undefined
  }
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return undefined
  if (isRemoteUrl(settings, url.href)) return 'service'
  const isStorage = TRUSTED_STORAGE_DOMAINS.some(
    (domain) => url.hostname === domain || url.hostname.endsWith(`.${domain}`),
  )
  return isStorage ? 'storage' : undefined
}

/** The generation id in an `orvanta://local-image/` URL. */
export function savedImageId(url: URL): string {
  return decodeURIComponent(url.pathname.replace(/^\/+/, ''))
}
