import { ChevronDown, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Icon } from '../../../ui/icon'
import './trigger-chip.css'

type TriggerChipProps = Omit<ComponentProps<'button'>, 'type'> & {
  icon: LucideIcon
  open: boolean
  /** Shows a chevron. A chip that only displays a value has none. */
  chevron?: boolean
  children: ReactNode
}

/** A chip that opens one of the composer's popovers. */
export function TriggerChip({ icon, open, chevron, children, ...rest }: TriggerChipProps) {
  return (
    <button
      {...rest}
      type="button"
      className="trigger-chip"
      aria-haspopup="dialog"
      aria-expanded={open}
    >
      <Icon of={icon} size="small" />
      {children}
      {chevron && <Icon of={ChevronDown} size="chevron" />}
    </button>
  )
}
