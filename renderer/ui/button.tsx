import type { LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import './button.css'
import { Spinner } from './feedback/spinner'
import { Icon } from './icon'

type ButtonProps = Omit<ComponentProps<'button'>, 'type'> & {
  /** "primary" is for the one main action of a view, "danger" for deleting. */
  variant?: 'primary' | 'outlined' | 'plain' | 'danger'
  size?: 'compact' | 'control' | 'main' | 'large'
  icon?: LucideIcon
  /** Replaces the icon with a spinner and disables the button. */
  busy?: boolean
  type?: 'button' | 'submit'
  children: ReactNode
}

export function Button({
  variant = 'outlined',
  size = 'control',
  icon,
  busy = false,
  type = 'button',
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  const iconSize = size === 'large' ? 'regular' : 'small'
  return (
    <button
      {...rest}
      type={type}
      className={className ? `ov-button ${className}` : 'ov-button'}
      data-variant={variant}
      data-size={size}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      {busy ? <Spinner size={iconSize} /> : icon && <Icon of={icon} size={iconSize} />}
      {children}
    </button>
  )
}
