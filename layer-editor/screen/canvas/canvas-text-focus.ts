import type { MouseEvent } from 'react'
import { HIDDEN_TEXT_AREA_SELECTOR } from '../../../engine/editor/input/text/text-edit-input'

/** The text area exists while a text is being edited on the canvas, and takes that text's keys. */
export function findHiddenTextArea(): HTMLTextAreaElement | null {
  return document.querySelector(HIDDEN_TEXT_AREA_SELECTOR)
}

/** A `mousedown` handler for style buttons: the user goes on typing on the canvas afterwards. */
export function keepCanvasTextFocus(event: MouseEvent): void {
  if (document.activeElement === findHiddenTextArea()) event.preventDefault()
}

/**
 * Sends a key to the text being edited, whose caret still blinks after a panel control has taken
 * the focus. Otherwise Backspace would delete the whole layer.
 */
export function forwardKeyToCanvasText(event: KeyboardEvent): void {
  const textArea = findHiddenTextArea()
  const pressesButton =
    event.target instanceof HTMLButtonElement && (event.key === 'Enter' || event.key === ' ')
  if (!textArea || pressesButton || event.key === 'Tab' || event.key === 'Shift') return
  textArea.focus({ preventScroll: true })
  if (!textArea.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault()
}
