import { resolveMediaUrl } from '../../shell/pictures/media-url'
import type { ProjectAsset } from '../records/project-asset'

/** Of an attached image, as small as the service has it. */
export function assetPictureUrl(asset: ProjectAsset, apiBaseUrl: string): string {
  return resolveMediaUrl(asset.thumbnail_url || asset.url, apiBaseUrl)
}
