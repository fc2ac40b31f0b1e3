import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '../../ui/icon'
import { DesignerRow } from './designer-row'
import './state-card.css'

interface StateCardProps {
  avatar: ReactNode
  className?: string
  /** Styles the card as an error. */
  isError?: boolean
  title: string
  children: ReactNode
}

/** A card that states an outcome and offers the next step. */
export function StateCard({ avatar, className = '', isError, title, children }: StateCardProps) {
  return (
    <DesignerRow
      avatar={avatar}
      className={isError ? `error-row ${className}` : className}
      variant="sections"
      bubbleClassName={isError ? 'error-bubble' : ''}
    >
      <div className="agent-state-card">
        <h3>
          {isError && <Icon of={CircleAlert} size="small" />}
          {title}
        </h3>
        {children}
      </div>
    </DesignerRow>
  )
}
