/*
 * Turns a mouse, touch or gesture event into a sample with its position in the window, in the
 * canvas element and on the page.
 */
import type { Editor } from '../create-editor'
import { MouseButton, type PointerSample } from './pointer-sample'

/** A mouse event, a touch or a gesture event. */
type Located = Pick<MouseEvent, 'clientX' | 'clientY'> &
  Partial<Pick<MouseEvent, 'button' | 'shiftKey' | 'altKey' | 'metaKey' | 'ctrlKey'>>

export function getCoords(canvas: HTMLElement, editor: Editor, event: Located): PointerSample {
  // A touch has no button or modifier fields, so it counts as a left press without modifiers.
  const { clientX, clientY, button = MouseButton.left, shiftKey = false, altKey = false } = event
  const { left, top } = canvas.getBoundingClientRect()
  const screen = { x: clientX - left, y: clientY - top }
  const page = editor.screenToCanvas(screen.x, screen.y)
  const metaOrCtrlKey = Boolean(event.metaKey || event.ctrlKey)
  return {
    client: { x: clientX, y: clientY },
    screen,
    page,
    button,
    shiftKey,
    altKey,
    metaOrCtrlKey,
  }
}
