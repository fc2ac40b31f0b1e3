import { FileText } from 'lucide-react'
import type { ProjectAsset } from '../../api/records/project-asset'
import { Icon } from '../../ui/icon'
import { assetThumbnailUrl } from '../composer/attachments/asset-thumbnail-url'
import { assetTypeLabel, isImageAsset } from '../composer/attachments/attachment-kinds'
import './message-asset-previews.css'

const MAX_THUMBNAILS = 6

interface MessageAssetPreviewsProps {
  assets: readonly ProjectAsset[]
  apiBaseUrl: string
}

export function MessageAssetPreviews({ assets, apiBaseUrl }: MessageAssetPreviewsProps) {
  const images = assets.filter(isImageAsset).slice(0, MAX_THUMBNAILS)
  const files = assets.filter((asset) => !isImageAsset(asset))
  return (
    <>
      {images.length > 0 && (
        <div className="message-thumbnails">
          {images.map((asset) => (
            <img
              key={asset.id}
              loading="lazy"
              src={assetThumbnailUrl(asset, apiBaseUrl)}
              alt={asset.file_name || assetTypeLabel(asset)}
            />
          ))}
        </div>
      )}
      {files.map((asset) => (
        <p key={asset.id} className="message-file">
          <Icon of={FileText} size="small" />
          {assetTypeLabel(asset)}：{asset.file_name}
        </p>
      ))}
    </>
  )
}
