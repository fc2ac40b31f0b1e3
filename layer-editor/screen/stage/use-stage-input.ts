import { useEffect } from 'react'
import type { Island } from '../../island/island'
import { onStageResized } from '../../island/workspace/crop-viewport'
import {
  beginWorkspacePan,
  endWorkspacePan,
  moveWorkspacePan,
} from '../../island/workspace/pan-workspace'
import { wheelZoom } from '../../island/workspace/zoom'
import { commitZoomPreview } from '../../island/workspace/zoom-preview'
import { useIsland } from '../island-context'
import { useScreenElements } from '../screen-elements'

const CONTROLS = 'button:not(.panel-image-button), input, textarea, select, label, .stage-card'

/** Zooms and pans the workspace before the canvas sees the events, and reports the stage's size. */
export function useStageInput(): void {
  const island = useIsland()
  const { stage: stageRef } = useScreenElements()
  useEffect(() => {
    const stage = stageRef.current!
    const listeners = new AbortController()
    const options = { capture: true, passive: false, signal: listeners.signal }
    const endPan = (event: PointerEvent) => endWorkspacePan(island, event)
    stage.addEventListener('wheel', (event) => onWheel(island, event), options)
    stage.addEventListener('pointerdown', (event) => onPress(island, stage, event), options)
    stage.addEventListener('pointermove', (event) => moveWorkspacePan(island, event), options)
    stage.addEventListener('pointerup', endPan, options)
    stage.addEventListener('pointercancel', endPan, options)
    const resizeObserver = new ResizeObserver(() => onStageResized(island))
    // The previews depend on the display's scale too.
    resizeObserver.observe(stage, { box: 'device-pixel-content-box' })
    return () => {
      listeners.abort()
      resizeObserver.disconnect()
    }
  }, [island, stageRef])
}

function onWheel(island: Island, event: WheelEvent): void {
  event.stopPropagation()
  // Otherwise the browser zooms the whole page.
  if (event.ctrlKey) event.preventDefault()
  wheelZoom(island, event)
}

function onPress(island: Island, stage: HTMLElement, event: PointerEvent): void {
  commitTypedStyle(island)
  const isOn = (selector: string) =>
    event.target instanceof Element && event.target.closest(selector) !== null
  if (!isOn(CONTROLS) && beginWorkspacePan(island, event)) {
    stage.setPointerCapture(event.pointerId)
    // Canceling `pointerdown` also suppresses the mouse events, which the canvas listens to.
    event.preventDefault()
    event.stopPropagation()
  } else if (!isOn('.zoom-controls')) {
    commitZoomPreview(island)
  }
}

/**
 * Commits a typed font size while the characters that it is for are still selected. The browser
 * would blur the field only after the press has changed the selection.
 */
function commitTypedStyle({ editor }: Island): void {
  const field = document.activeElement
  if (editor.state.editingTextId && field instanceof HTMLInputElement) field.blur()
}
