/*
 * Renders one menu entry as a button and derives its ARIA role from whether `checked` was passed.
 * Caller props are spread first, so the role, type and class set here win.
 */
import { Check, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Icon } from './icon'
import './menu-item.css'

type MenuItemProps = Omit<ComponentProps<'button'>, 'type'> & {
  icon?: LucideIcon
  /** Makes the item one of a radio group. */
  checked?: boolean
  children: ReactNode
}

export function MenuItem({ icon, checked, children, ...rest }: MenuItemProps) {
  // `checked={false}` still makes an unticked radio item; leaving it out makes a plain one.
  const role =
    checked === undefined
      ? { role: 'menuitem' }
      : { role: 'menuitemradio', 'aria-checked': checked }
  return (
    <button {...rest} {...role} type="button" className="ov-menu-item">
      {icon && <Icon of={icon} />}
      {children}
      {checked && <Icon of={Check} size="small" className="ov-menu-check" />}
    </button>
  )
}
