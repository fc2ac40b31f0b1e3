/*
 * Pairs each primary-button press on the canvas with the click that follows, and hands both points
 * to the text-click logic.
 */
import { getCoords } from '../../../engine/editor/input/get-coords'
import {
  beginTextClick,
  finishTextClick,
  type PendingTextClick,
} from '../../island/canvas/click-to-edit'
import type { Island } from '../../island/island'

/** Makes a single click on an already selected text start editing it. Returns the cleanup. */
export function attachClickToEdit(island: Island, canvas: HTMLCanvasElement): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const pointOf = (event: MouseEvent) => getCoords(canvas, island.editor, event).screen
  let pending: PendingTextClick | null = null

  function onMouseDown(event: MouseEvent): void {
    if (event.button === 0) pending = beginTextClick(island, pointOf(event))
  }
  function onClick(event: MouseEvent): void {
    const click = pending
    // Cleared first, so a press serves one click at most.
    pending = null
    if (click) finishTextClick(island, click, pointOf(event))
  }

  // Capturing lets the press be recorded before bubbling listeners react to it, for example by
  // changing the selection.
  canvas.addEventListener('mousedown', onMouseDown, { capture: true, signal })
  canvas.addEventListener('click', onClick, { signal })
  return () => listeners.abort()
}
