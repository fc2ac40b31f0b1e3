import type { ReactNode } from 'react'
import './conversation-row.css'

interface DesignerRowProps {
  avatar: ReactNode
  className?: string
  /** "speech" has no background; the others are cards that the user can act on. */
  variant?: 'speech' | 'card' | 'sections' | 'cards'
  bubbleClassName?: string
  children: ReactNode
}

export function DesignerRow({
  avatar,
  className = '',
  variant = 'card',
  bubbleClassName = '',
  children,
}: DesignerRowProps) {
  return (
    <div className={`agent-message-row designer-row ${className}`}>
      {avatar}
      <div className={`agent-bubble designer-bubble ${bubbleClassName}`} data-variant={variant}>
        {children}
      </div>
    </div>
  )
}
