import { useState } from 'react'

import './avatar.css'

/** Falls back to the name's initial when there is no image or it fails to load. */
export function Avatar({ src, name, size = 28 }: { src?: string; name: string; size?: number }) {
  const [failedSrc, setFailedSrc] = useState<string>()
  const style = { width: size, height: size }
  if (src && failedSrc !== src)
    return (
      <img className="ov-avatar" src={src} alt="" style={style} onError={() => setFailedSrc(src)} />
    )
  return (
    <span className="ov-avatar" style={style} aria-hidden>
      {[...name.trim()][0]?.toUpperCase()}
    </span>
  )
}
