/*
 * Shows a line of facts about the selected image and the buttons that act on it. Settlement
 * decides which buttons work, and an optional callback that is absent removes its button
 * altogether.
 */
import { Layers, PencilLine, Sparkles } from 'lucide-react'
import { Button } from '../../ui/button'
import type { Size } from '../annotations/spaces'
import { type DeliveredImage, variantKindLabel } from '../delivery/delivered-image'

export interface ArtworkActions {
  onRevise: () => void
  reviseDisabled: boolean
  /** Omitted when layer editing is disabled. */
  onLayerEdit?: () => void
  /** Omitted when the images have no watermark. */
  onRemoveWatermark?: () => void
}

interface ArtworkFooterProps extends ArtworkActions {
  image: DeliveredImage
  size: Size | undefined
  /** The composer's tier, used for images that do not record their own. */
  resolutionTier: string
}

export function ArtworkFooter(props: ArtworkFooterProps) {
  const { image, size, onLayerEdit, onRemoveWatermark } = props
  // Gates layer editing and revising; the watermark button does not depend on it.
  const settled = image.settlement_status === 'settled'
  // An empty tier also falls back to the composer's, since the operator is not limited to null and
  // undefined.
  const tier = image.generation_params_json?.image_spec?.resolution_tier || props.resolutionTier
  // Empty entries are filtered out before joining, so no stray separator appears while the size is
  // still unknown.
  const data = [
    variantKindLabel(image),
    `V${image.version_index}`,
    tier,
    size && `${size.width} × ${size.height}px`,
  ]
  return (
    <div className="artwork-footer">
      <p>
        <strong>图 {image.direction_image_index}</strong>
        <span>{data.filter(Boolean).join(' · ')}</span>
      </p>
      <div className="artwork-actions">
        {onLayerEdit && (
          <Button icon={Layers} disabled={!settled} onClick={onLayerEdit}>
            图层编辑
          </Button>
        )}
        <Button
          variant="primary"
          icon={PencilLine}
          disabled={props.reviseDisabled || !settled}
          onClick={props.onRevise}
        >
          修改图片
        </Button>
        {onRemoveWatermark && (
          <Button icon={Sparkles} onClick={onRemoveWatermark}>
            去水印
          </Button>
        )}
      </div>
    </div>
  )
}
