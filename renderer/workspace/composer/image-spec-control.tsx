import { useState } from 'react'
import type { ImageResolutionTier } from '../../../contract/image-sizes'
import type { ImageAspectRatio, ImageCount } from '../../api/records/image-spec'
import { ImageCountChip } from './image-count-chip'
import './image-spec-control.css'
import { ImageSpecChip } from './image-spec-chip'

export interface ImageSpecControlImage {
  spec: {
    imageResolutionTier: ImageResolutionTier
    imageAspectRatio: ImageAspectRatio
    imageWidth: number | null
    imageHeight: number | null
  }
  /** What stands in the two size inputs. */
  widthInput: string
  heightInput: string
  disabled?: boolean
  supports4k: boolean
  onResolutionChange: (tier: ImageResolutionTier) => void
  onAspectRatioChange: (ratio: ImageAspectRatio) => void
  onWidthChange: (text: string) => void
  onHeightChange: (text: string) => void
  /** A size input was left. */
  onCommit: () => void
}

export interface ImageSpecControlCount {
  value: ImageCount
  /** What the slider shows while the count is "auto". */
  lastManual: number
  maximum: number
  disabled?: boolean
  /** The prompts stand, and with them the count. */
  locked?: boolean
  onChange: (count: number) => void
  /** The slider was let go. */
  onCommit: (count: number) => void
  onAutoChange: (checked: boolean) => void
}

interface ImageSpecControlProps {
  image: ImageSpecControlImage
  count: ImageSpecControlCount
  /** Told in place of a change to 4K that the model can't follow. */
  onUnsupported4k?: () => void
}

/** Size and number of the images to make, each behind its own chip. */
export function ImageSpecControl({ image, count, onUnsupported4k }: ImageSpecControlProps) {
  const [open, setOpen] = useState<'spec' | 'count'>()
  const toggle = (which: 'spec' | 'count') => setOpen(open === which ? undefined : which)
  const close = () => setOpen(undefined)
  return (
    <div className="image-spec-control">
      <ImageSpecChip
        image={image}
        open={open === 'spec'}
        onToggle={() => toggle('spec')}
        onClose={close}
        onUnsupported4k={onUnsupported4k}
      />
      <ImageCountChip
        count={count}
        open={open === 'count'}
        onToggle={() => toggle('count')}
        onClose={close}
      />
    </div>
  )
}
