import { useRef, useState } from 'react'
import { canEditSelection } from '../../island/gates'
import { keepCanvasTextFocus } from '../canvas/canvas-text-focus'
import { useIslandValue } from '../island-context'

/** The state of a field-like button with a popover, which closes when editing gets locked. */
export function usePickerPopover() {
  const opener = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const canEdit = useIslandValue(canEditSelection)
  if (isOpen && !canEdit) setOpen(false)
  return {
    isOpen,
    opener,
    close: () => setOpen(false),
    triggerProps: {
      ref: opener,
      className: 'ov-inline-field',
      'aria-expanded': isOpen,
      onMouseDown: keepCanvasTextFocus,
      onClick: () => setOpen(!isOpen),
    },
  }
}
