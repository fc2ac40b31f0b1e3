import { CircleAlert, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '../icon'
import './inline-alert.css'

interface InlineAlertProps {
  tone: 'error' | 'warning'
  /** Removes the background and padding, for an error under a field or button. */
  plain?: boolean
  /** The message, optionally followed by an action button. */
  children: ReactNode
}

export function InlineAlert({ tone, plain = false, children }: InlineAlertProps) {
  return (
    <div className="ov-inline-alert" data-tone={tone} data-plain={plain} role="alert">
      <Icon of={tone === 'error' ? CircleAlert : TriangleAlert} size="small" />
      {children}
    </div>
  )
}
