import type { LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import './button.css'
import { Icon } from './icon'
import { Spinner } from './spinner'

type ButtonProps = Omit<ComponentProps<'button'>, 'type'> & {
  /** "flame": the one step forward of a place. "danger": deleting. */
  kind?: 'flame' | 'outlined' | 'plain' | 'danger'
  size?: 'compact' | 'control' | 'main' | 'large'
  icon?: LucideIcon
  /** Work is under way: a spinner takes the icon's place and the button takes no press. */
  busy?: boolean
  type?: 'button' | 'submit'
  children: ReactNode
}

export function Button({
  kind = 'outlined',
  size = 'control',
  icon,
  busy = false,
  type = 'button',
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  const iconSize = size === 'large' ? 'ordinary' : 'small'
  return (
    <button
      {...rest}
      type={type}
      className={className ? `ov-button ${className}` : 'ov-button'}
      data-kind={kind}
      data-size={size}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      {busy ? <Spinner size={iconSize} /> : icon && <Icon of={icon} size={iconSize} />}
      {children}
    </button>
  )
}
