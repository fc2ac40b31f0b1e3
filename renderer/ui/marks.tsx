import { CircleAlert, TriangleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Icon } from './icon'
import './marks.css'

/** Stands before the words of a state that waits for the user. */
export function WaitingDot() {
  return <span className="ov-dot" aria-hidden />
}

interface MessageLineProps {
  tone: 'bad' | 'warn'
  /** Without its wash ground: an error line under a field or button. */
  bare?: boolean
  /** The text, and at its end a button that helps out. */
  children: ReactNode
}

export function MessageLine({ tone, bare = false, children }: MessageLineProps) {
  return (
    <div className="ov-message-line" data-tone={tone} data-bare={bare} role="alert">
      <Icon of={tone === 'bad' ? CircleAlert : TriangleAlert} size="small" />
      {children}
    </div>
  )
}

/** The user's or designer's picture, else the first character of the name. */
export function Avatar({ src, name, size = 28 }: { src?: string; name: string; size?: number }) {
  const [failed, setFailed] = useState<string>()
  const style = { width: size, height: size }
  if (src && failed !== src)
    return (
      <img className="ov-avatar" src={src} alt="" style={style} onError={() => setFailed(src)} />
    )
  return (
    <span className="ov-avatar" style={style} aria-hidden>
      {[...name.trim()][0]?.toUpperCase()}
    </span>
  )
}
