import type { ProjectAsset } from '../../api/records/project-asset'
import { resolveMediaUrl } from '../../images/media-url'

/** Of an attached image, as small as the service has it. */
export function assetPictureUrl(asset: ProjectAsset, apiBaseUrl: string): string {
  return resolveMediaUrl(asset.thumbnail_url || asset.url, apiBaseUrl)
}
