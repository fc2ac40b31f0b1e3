import type { ProjectAsset } from '../../../api/records/project-asset'
import { resolveMediaUrl } from '../../../images/media-url'
import { isDisplayable } from './attachment-kinds'

/**
 * The asset's thumbnail, or the full image if it has none. Empty for a full image in a format that
 * the browser can't display, which would be downloaded in vain.
 */
export function assetThumbnailUrl(asset: ProjectAsset, apiBaseUrl: string): string {
  const url = asset.thumbnail_url || asset.url
  return url === asset.url && !isDisplayable(asset) ? '' : resolveMediaUrl(url, apiBaseUrl)
}
