/*
 * Splits a message's assets into image thumbnails and rows that name the other files. An image
 * without a usable URL, or one that fails to load, falls back to the same kind of row, so its name
 * stays visible.
 */
import { FileText } from 'lucide-react'
import type { ProjectAsset } from '../../api/records/project-asset'
import { useImageFailure } from '../../images/use-image-failure'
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
  // The limit applies after filtering, so other files don't use up places. With eight images and
  // one document, six thumbnails and one row appear.
  const images = assets.filter(isImageAsset).slice(0, MAX_THUMBNAILS)
  const files = assets.filter((asset) => !isImageAsset(asset))
  return (
    <>
      {images.length > 0 && (
        <div className="message-thumbnails">
          {images.map((asset) => (
            <MessageImage key={asset.id} asset={asset} src={assetThumbnailUrl(asset, apiBaseUrl)} />
          ))}
        </div>
      )}
      {files.map((asset) => (
        <MessageFile key={asset.id} asset={asset} />
      ))}
    </>
  )
}

function MessageImage({ asset, src }: { asset: ProjectAsset; src: string }) {
  // The hook runs before the early return below, because React needs the same hooks in each
  // render.
  const { failed, onError } = useImageFailure(src)
  // Without a URL, the browser can't display the image's format.
  if (!src || failed) return <MessageFile asset={asset} />
  return (
    <img
      loading="lazy"
      src={src}
      alt={asset.file_name || assetTypeLabel(asset)}
      onError={onError}
    />
  )
}

function MessageFile({ asset }: { asset: ProjectAsset }) {
  return (
    <p className="message-file">
      <Icon of={FileText} size="small" />
      {assetTypeLabel(asset)}：{asset.file_name}
    </p>
  )
}
