/*
 * Renders one menu row as a button, with a tick after the children when it is the chosen one.
 * Caller props come first, so they cannot replace the type, class or role.
 */
import { Check, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Icon } from './icon'
import './popover.css'

type MenuRowProps = Omit<ComponentProps<'button'>, 'type'> & {
  icon?: LucideIcon
  /** Given for a row that is one choice of several. */
  chosen?: boolean
  children: ReactNode
}

export function MenuRow({ icon, chosen, children, ...rest }: MenuRowProps) {
  // Tests for undefined rather than truthiness, so `chosen={false}` still announces a radio row
  // that is off.
  const choice = chosen !== undefined
  return (
    <button
      {...rest}
      type="button"
      className="ov-menu-row"
      role={choice ? 'menuitemradio' : 'menuitem'}
      aria-checked={choice ? chosen : undefined}
    >
      {icon && <Icon of={icon} />}
      {children}
      {chosen && <Icon of={Check} size="small" className="ov-menu-check" />}
    </button>
  )
}
