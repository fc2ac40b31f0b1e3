/*
 * Renders a button whose chevron and `aria-expanded` follow `open`; the caller owns that state.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Icon } from '../../ui/icon'
import './text-toggle.css'

type TextToggleProps = Omit<ComponentProps<'button'>, 'type' | 'className'> & { open: boolean }

/** A disclosure button for the content below it. */
export function TextToggle({ open, children, ...rest }: TextToggleProps) {
  // `rest` is spread first so that it can't override the fixed `type`, which keeps the button from
  // submitting a form.
  return (
    <button {...rest} type="button" className="agent-text-toggle" aria-expanded={open}>
      {children}
      <Icon of={open ? ChevronUp : ChevronDown} size="chevron" />
    </button>
  )
}
