import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '../../ui/icon'
import { DesignerRow } from './designer-row'
import './state-card.css'

interface StateCardProps {
  avatar: ReactNode
  className?: string
  /** Something went wrong. */
  trouble?: boolean
  title: string
  children: ReactNode
}

/** How something ended, in plain words, and then the one way out. */
export function StateCard({ avatar, className = '', trouble, title, children }: StateCardProps) {
  return (
    <DesignerRow
      avatar={avatar}
      className={trouble ? `error-row ${className}` : className}
      look="sections"
      bubbleClassName={trouble ? 'error-bubble' : ''}
    >
      <div className="agent-state-card">
        <h3>
          {trouble && <Icon of={CircleAlert} size="small" />}
          {title}
        </h3>
        {children}
      </div>
    </DesignerRow>
  )
}
