import type { ImageResolutionTier } from '../../../../contract/image-sizes'
import type { ImageAspectRatio, ImageCount } from '../../../api/records/image-spec'

export interface ImageSpecControlImage {
  spec: {
    imageResolutionTier: ImageResolutionTier
    imageAspectRatio: ImageAspectRatio
    imageWidth: number | null
    imageHeight: number | null
  }
  /** The raw text of the size fields. */
  widthInput: string
  heightInput: string
  disabled?: boolean
  supports4k: boolean
  onResolutionChange: (tier: ImageResolutionTier) => void
  onAspectRatioChange: (ratio: ImageAspectRatio) => void
  onWidthChange: (text: string) => void
  onHeightChange: (text: string) => void
  /** Called when a size field loses the focus. */
  onCommit: () => void
}

export interface ImageSpecControlCount {
  value: ImageCount
  /** The slider's position while the count is "auto". */
  lastManual: number
  maximum: number
  disabled?: boolean
  /** The count is fixed once the prompts exist. */
  locked?: boolean
  onChange: (count: number) => void
  /** Called when the slider is released. */
  onCommit: (count: number) => void
  onAutoChange: (checked: boolean) => void
}
