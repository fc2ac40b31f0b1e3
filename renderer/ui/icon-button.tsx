import type { Placement } from '@floating-ui/react'
import type { LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import './button.css'
import { Spinner } from './feedback/spinner'
import { Icon } from './icon'
import { Tooltip } from './overlays/tooltip'

type IconButtonProps = Omit<ComponentProps<'button'>, 'type' | 'children'> & {
  icon: LucideIcon
  /** The accessible name, and by default the tooltip text. */
  label: string
  tooltip?: string
  tooltipPlacement?: Placement
  size?: 'small' | 'compact' | 'control'
  iconSize?: 'regular' | 'small' | 'chevron'
  /** Makes the button a toggle; "mixed" means that it is on for only some of its targets. */
  pressed?: boolean | 'mixed'
  busy?: boolean
}

export function IconButton({
  icon,
  label,
  tooltip = label,
  tooltipPlacement,
  size = 'compact',
  iconSize = 'regular',
  pressed,
  busy = false,
  disabled,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip text={tooltip} placement={tooltipPlacement}>
      <button
        {...rest}
        type="button"
        className={className ? `ov-icon-button ${className}` : 'ov-icon-button'}
        data-size={size}
        aria-label={label}
        aria-pressed={pressed}
        aria-busy={busy || undefined}
        disabled={disabled || busy}
      >
        {busy ? <Spinner size="small" /> : <Icon of={icon} size={iconSize} />}
      </button>
    </Tooltip>
  )
}
