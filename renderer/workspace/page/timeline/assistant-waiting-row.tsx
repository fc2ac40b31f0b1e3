/*
 * Fixes the avatar of the shared waiting row, so callers pass its other props and cannot replace
 * the avatar.
 */
import type { ComponentProps } from 'react'
import { WaitingRow } from '../../conversation/progress/waiting-row'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/** A `WaitingRow` with the current designer's avatar. */
export function AssistantWaitingRow(props: Omit<ComponentProps<typeof WaitingRow>, 'avatar'>) {
  return <WaitingRow {...props} avatar={<CurrentDesignerAvatar />} />
}
