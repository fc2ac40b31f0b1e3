import type { ComponentProps } from 'react'
import { IconButton } from '../../../renderer/ui/icon-button'
import type { Island } from '../../island/island'
import { useIslandValue } from '../island-context'

interface ToolButtonProps extends Omit<ComponentProps<typeof IconButton>, 'disabled' | 'pressed'> {
  isEnabled: (island: Island) => boolean
  /** When given, the button is a toggle button. */
  isActive?: (island: Island) => boolean
}

/** A toolbar button that subscribes to its own enabled and active state. */
export function ToolButton({ isEnabled, isActive, ...button }: ToolButtonProps) {
  const enabled = useIslandValue(isEnabled)
  const active = useIslandValue((island) => isActive?.(island))
  return (
    <IconButton
      {...button}
      size="control"
      tooltipPlacement="right"
      disabled={!enabled}
      pressed={active}
    />
  )
}
