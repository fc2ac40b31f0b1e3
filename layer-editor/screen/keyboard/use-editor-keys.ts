/*
 * Passes key presses to the shortcut handler and ends the Space hand on release.
 */
import { useEffect } from 'react'
import type { Island } from '../../island/island'
import { endSpaceHand } from '../../island/workspace/pan-workspace'
import type { ScreenElements } from '../screen-elements'
import { handleEditorKeydown } from './handle-editor-keydown'

/** Listens on the window, so that the shortcuts work wherever the focus is. */
export function useEditorKeys(island: Island, { stage }: ScreenElements): void {
  useEffect(() => {
    const listeners = new AbortController()
    const { signal } = listeners
    // Hovering is read at the moment of the key press, so no pointer tracking is needed.
    const onKeyDown = (event: KeyboardEvent) =>
      handleEditorKeydown(island, event, stage.current?.matches(':hover') === true)
    const onKeyUp = ({ code }: KeyboardEvent) => {
      if (code === 'Space') endSpaceHand(island)
    }
    // Capturing on the window comes before the focused element's own handlers, which lets the
    // handler keep Space from them.
    window.addEventListener('keydown', onKeyDown, { capture: true, signal })
    window.addEventListener('keyup', onKeyUp, { capture: true, signal })
    // If the window loses the focus while Space is held, its keyup never arrives here, and the
    // hand would stay active.
    window.addEventListener('blur', () => endSpaceHand(island), { signal })
    return () => listeners.abort()
  }, [island, stage])
}
