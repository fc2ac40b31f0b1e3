import { useEffect } from 'react'
import { createFrameRequest } from '../../../engine/editor/input/frame-request'
import { findHiddenTextArea } from './canvas-text-focus'

/** Controls that don't need the focus after a click. Those in a popover or dialog are excluded. */
const CLICKED_CONTROL =
  ':is(button, [type="checkbox"]):not(:focus-visible, .ov-popover *, dialog *)'

/**
 * Gives the focus back to the text being edited once the user is done with a control. An input
 * method composes only in a focused text field, so forwarding its keys is not enough.
 */
export function useCanvasTextFocus(): void {
  useEffect(() => {
    const listeners = new AbortController()
    const { signal } = listeners
    const focusText = () => findHiddenTextArea()?.focus({ preventScroll: true })
    // After one frame the focus has moved, and the Enter key that left a field has been handled.
    const afterFocusMove = createFrameRequest(() => {
      if (document.activeElement?.matches(`body, ${CLICKED_CONTROL}`)) focusText()
    })
    const onChange = ({ target }: Event) => target instanceof HTMLSelectElement && focusText()
    document.addEventListener('focusin', afterFocusMove.request, { signal })
    document.addEventListener('focusout', afterFocusMove.request, { signal })
    document.addEventListener('change', onChange, { signal })
    return () => {
      listeners.abort()
      afterFocusMove.cancel()
    }
  }, [])
}
