/*
 * Shows attachments as overlapping cards and reports what the user does with them; it holds no
 * list of its own. Each card receives the dock's props along with its asset and a style computed
 * from its position. A card shows a picture when the asset is an image, has a URL and loads;
 * otherwise it shows a file icon with the extension. Removal and layer editing go back to the
 * parent through callbacks.
 */
import { FileText, Layers, type LucideIcon, Plus, X } from 'lucide-react'
import type { CSSProperties } from 'react'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { useImageFailure } from '../../../images/use-image-failure'
import { Icon } from '../../../ui/icon'
import { Tooltip } from '../../../ui/overlays/tooltip'
import {
  assetExtensionLabel,
  assetTypeLabel,
  isImageAsset,
  isRevisionSource,
} from './attachment-kinds'
import './attachment-upload-dock.css'

interface AttachmentUploadDockProps {
  assets: readonly ProjectAsset[]
  /**
   * Disables the add button and shows the status text; cards can still be removed meanwhile.
   */
  uploading: boolean
  /** Disables adding files. */
  disabled?: boolean
  /** Omitted where no files can be added. */
  onUpload?: () => void
  onRemove: (id: string) => void
  /**
   * Offered on image cards only, and not for a revision source. Without it, no card has the
   * button.
   */
  onLayerEdit?: (asset: ProjectAsset) => void
  /** The asset being opened in the layer editor. */
  layerEditPendingId?: string
  /**
   * Called for image assets only. An empty result makes the card show the file icon instead of a
   * picture.
   */
  resolveAssetUrl: (asset: ProjectAsset) => string
}

/** The attachments as a fanned stack of cards, with a button to add more. */
export function AttachmentUploadDock(props: AttachmentUploadDockProps) {
  const { assets, uploading, disabled, onUpload } = props
  return (
    <div className="attachment-dock" data-empty={assets.length === 0}>
      {assets.length > 0 && (
        <ul
          className="attachment-stack"
          aria-label="已上传素材"
          style={{ '--attachment-count': assets.length } as CSSProperties}
        >
          {assets.map((asset, index) => (
            <AttachmentCard
              key={asset.id}
              {...props}
              asset={asset}
              style={cardStyle(index, assets.length)}
            />
          ))}
        </ul>
      )}
      {onUpload && (
        <Tooltip text="添加素材">
          <button
            type="button"
            className={assets.length === 0 ? 'attachment-slot ov-crop-marks' : 'attachment-more'}
            aria-label="添加素材"
            disabled={uploading || disabled}
            onClick={onUpload}
          >
            <Icon of={Plus} size={assets.length === 0 ? 'regular' : 'small'} />
          </button>
        </Tooltip>
      )}
      {uploading && (
        <span className="attachment-state" role="status">
          上传中...
        </span>
      )}
    </div>
  )
}

/** The cards fan out from the middle, with the first on top. */
function cardStyle(index: number, count: number): CSSProperties {
  // Negative left of the middle, zero at it: three cards give -1, 0 and 1, and two give -0.5 and
  // 0.5.
  const offsetFromCenter = index - (count - 1) / 2
  // Shares out a total spread of at most 20°. Three cards are 10° apart (-10°, 0°, 10°) and five
  // are 5° apart (-10° to 10°). The offset grows towards both ends, up to 3px: five cards get 3,
  // 1.5, 0, 1.5 and 3px. A lone card gets 0 for both.
  const gaps = Math.max(1, count - 1)
  return {
    '--attachment-index': index,
    '--attachment-angle': `${offsetFromCenter * Math.min(10, 20 / gaps)}deg`,
    '--attachment-offset': `${Math.abs(offsetFromCenter) * Math.min(3, 6 / gaps)}px`,
    zIndex: count - index,
  } as CSSProperties
}

interface AttachmentCardProps extends AttachmentUploadDockProps {
  asset: ProjectAsset
  style: CSSProperties
}

function AttachmentCard({
  asset,
  style,
  onRemove,
  onLayerEdit,
  layerEditPendingId,
  resolveAssetUrl,
}: AttachmentCardProps) {
  // Also names the card in its buttons' labels, so that a screen reader can tell one card's remove
  // button from another's.
  const name = asset.file_name || assetTypeLabel(asset)
  const isImage = isImageAsset(asset)
  // Left empty for other files, which skips the picture branch below.
  const src = isImage ? resolveAssetUrl(asset) : ''
  const { failed, onError } = useImageFailure(src)
  return (
    <li className="attachment-card" style={style}>
      {src && !failed ? (
        <img src={src} alt={name} draggable={false} onError={onError} />
      ) : (
        <span className="attachment-file">
          <Icon of={FileText} />
          {assetExtensionLabel(asset)}
        </span>
      )}
      <span className="attachment-actions">
        {onLayerEdit && isImage && !isRevisionSource(asset) && (
          <CardAction
            icon={Layers}
            label={`图层编辑 ${name}`}
            tooltip="图层编辑"
            disabled={layerEditPendingId === asset.id}
            onClick={() => onLayerEdit(asset)}
          />
        )}
        <CardAction
          icon={X}
          label={`移除 ${name}`}
          tooltip="移除"
          onClick={() => onRemove(asset.id)}
        />
      </span>
    </li>
  )
}

interface CardActionProps {
  icon: LucideIcon
  /**
   * The accessible name, which includes the asset's name; the tooltip shows only the action.
   */
  label: string
  tooltip: string
  disabled?: boolean
  onClick: () => void
}

function CardAction({ icon, label, tooltip, disabled, onClick }: CardActionProps) {
  return (
    <Tooltip text={tooltip}>
      <button type="button" aria-label={label} disabled={disabled} onClick={onClick}>
        <Icon of={icon} size="chevron" />
      </button>
    </Tooltip>
  )
}
