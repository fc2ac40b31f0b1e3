import { isRemoteUrl } from '../settings/base-urls'
import type { HostSettings } from '../settings/host-settings'
import { TRUSTED_STORAGE_DOMAINS } from '../settings/service-addresses'
import { protectedApiAssetPathForUrl } from './protected-file'

/**
 * Where the host reads an image from; it reads from nowhere else. "saved": on this machine,
 * "protected": by the pages' short form of a service address.
 */
export type ImageSource = 'saved' | 'protected' | 'service' | 'storage'

export function imageSourceOf(settings: HostSettings, url: URL): ImageSource | undefined {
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

/** The saved image that an `orvanta://local-image/` address names. */
export function savedImageId(url: URL): string {
  return decodeURIComponent(url.pathname.replace(/^\/+/, ''))
}
