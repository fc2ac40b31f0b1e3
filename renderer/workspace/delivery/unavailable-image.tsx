import { ImageOff } from 'lucide-react'
import { useImageFailure } from '../../images/use-image-failure'
import { Icon } from '../../ui/icon'
import { isPastRetention } from './is-past-retention'
import './unavailable-image.css'

interface UnavailableImageProps {
  src: string
  alt: string
  /** Used to tell whether a missing image has expired. */
  createdAt?: string
  /** Shows only the icon. */
  compact?: boolean
  /** Called when the image fails. The returned function is called once it loads or is removed. */
  onUnavailable?: () => () => void
}

/** An image, or a placeholder with the reason for as long as it fails to load. */
export function UnavailableImage(props: UnavailableImageProps) {
  const { src, alt, createdAt, compact = false, onUnavailable } = props
  const { failed, onError } = useImageFailure(src, onUnavailable)
  if (src && !failed) {
    return <img loading="lazy" src={src} alt={alt} draggable={false} onError={onError} />
  }
  const reason = isPastRetention(createdAt) ? '图片超过 30 天，已失效' : '图片已失联'
  return (
    <span className="unavailable-image ov-crop-marks" role="img" aria-label={`${alt}，${reason}`}>
      <Icon of={ImageOff} size={compact ? 'chevron' : 'small'} />
      {!compact && <span>{reason}</span>}
    </span>
  )
}
