import { ImageOff } from 'lucide-react'
import { useState } from 'react'
import { parseServerTime } from '../../api/records/parse-server-time'
import { Icon } from '../../ui/icon'
import './unavailable-image.css'

const KEPT_MS = 720 * 60 * 60 * 1000

interface UnavailableImageProps {
  src: string
  alt: string
  /** Tells whether a lost image was too old to be kept. */
  createdAt?: string
  /** Without words. */
  compact?: boolean
  onUnavailable?: () => void
}

/** An image, or its empty frame with the reason once it cannot be had. */
export function UnavailableImage(props: UnavailableImageProps) {
  const { src, alt, createdAt, compact = false, onUnavailable } = props
  const [failed, setFailed] = useState<string>()
  if (src && failed !== src) {
    return (
      <img
        src={src}
        alt={alt}
        draggable={false}
        onError={() => {
          setFailed(src)
          onUnavailable?.()
        }}
      />
    )
  }
  const created = parseServerTime(createdAt)
  const expired = created > 0 && Date.now() - created > KEPT_MS
  const reason = expired ? '图片超过 30 天，已失效' : '图片已失联'
  return (
    <span className="unavailable-image ov-crop-marks" role="img" aria-label={`${alt}，${reason}`}>
      <Icon of={ImageOff} size={compact ? 'chevron' : 'small'} />
      {!compact && <span>{reason}</span>}
    </span>
  )
}
