import type { ProjectAsset } from '../../../api/records/project-asset'
import { resolveMediaUrl } from '../../../images/media-url'

/** The asset's thumbnail, or the full image if it has none. */
export function assetThumbnailUrl(asset: ProjectAsset, apiBaseUrl: string): string {
  return resolveMediaUrl(asset.thumbnail_url || asset.url, apiBaseUrl)
}
