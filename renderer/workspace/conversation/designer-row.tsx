import type { ReactNode } from 'react'
import './conversation-row.css'

interface DesignerRowProps {
  avatar: ReactNode
  className?: string
  /** Speech stands on the paper; what the user can act on is a card, some of them in sections. */
  look?: 'speech' | 'card' | 'sections' | 'cards'
  bubbleClassName?: string
  children: ReactNode
}

export function DesignerRow({
  avatar,
  className = '',
  look = 'card',
  bubbleClassName = '',
  children,
}: DesignerRowProps) {
  return (
    <div className={`agent-message-row designer-row ${className}`}>
      {avatar}
      <div className={`agent-bubble designer-bubble ${bubbleClassName}`} data-look={look}>
        {children}
      </div>
    </div>
  )
}
