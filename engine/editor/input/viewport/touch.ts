/*
 * Translates touches on the canvas into controller calls for one finger and into zooming and
 * panning for two. The shared `phase` records what the fingers are doing, and each start or end
 * event sets it anew from the fingers that remain. Moves are then routed by that phase alone.
 */
import { distanceBetween } from '../../../document/geometry/vector-math'
import type { ScreenPoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import type { CanvasInputController } from '../canvas-input-controller'
import { getCoords } from '../get-coords'
import type { PointerSample } from '../pointer-sample'

interface FingerSpan {
  distance: number
  midpoint: ScreenPoint
}

interface Pinch {
  startDistance: number
  startZoom: number
  midpoint: ScreenPoint
}

/** "mouse": one finger acts as the left button. "pan": one finger pans. Two fingers pinch. */
type TouchPhase = 'idle' | 'mouse' | 'pan' | Pinch

export function listenToTouches(
  canvas: HTMLElement,
  controller: CanvasInputController,
  signal: AbortSignal,
): void {
  const { editor } = controller
  let phase: TouchPhase = 'idle'

  function startPinch(first: PointerSample, second: PointerSample): void {
    // The first finger may already have begun a drag, which has to end before the pinch takes
    // over.
    controller.release()
    const { distance, midpoint } = spanOf(first, second)
    phase = { startDistance: distance, startZoom: editor.state.zoom, midpoint }
  }

  function startPan(finger: PointerSample): void {
    phase = 'pan'
    controller.pressToPan(finger)
  }

  function onStart([first, second]: PointerSample[]): void {
    if (!first) return
    if (second) {
      startPinch(first, second)
    } else if (editor.state.activeTool === 'HAND') {
      startPan(first)
    } else {
      phase = 'mouse'
      controller.press(first)
    }
  }

  function onMove([first, second]: PointerSample[]): void {
    if (!first || phase === 'idle') return
    // The phase is a string for both one-finger modes; the controller knows from the press whether
    // it is panning.
    if (typeof phase === 'string') controller.move(first)
    else if (second) updatePinch(editor, phase, spanOf(first, second))
  }

  function onEnd([first, second]: PointerSample[]): void {
    if (!first) {
      phase = 'idle'
      controller.release()
    } else if (second) {
      // When one of three fingers lifts, the pinch may continue with a different pair.
      startPinch(first, second)
    } else if (phase !== 'mouse') {
      // After a pinch the remaining finger pans, so lifting one finger doesn't start to draw or
      // select.
      startPan(first)
    }
  }

  const handlers = [
    ['touchstart', onStart],
    ['touchmove', onMove],
    ['touchend', onEnd],
    ['touchcancel', onEnd],
  ] as const
  for (const [type, handle] of handlers) {
    const listener = (event: TouchEvent) => {
      // Besides scrolling, this suppresses the mouse events that browsers derive from touches,
      // which could repeat the press.
      if (event.cancelable) event.preventDefault()
      // `touches` would include fingers that rest elsewhere on the page.
      handle([...event.targetTouches].map((touch) => getCoords(canvas, editor, touch)))
    }
    canvas.addEventListener(type, listener, { passive: false, signal })
  }
}

function spanOf({ screen: a }: PointerSample, { screen: b }: PointerSample): FingerSpan {
  return {
    distance: distanceBetween(a, b),
    midpoint: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 },
  }
}

function updatePinch(editor: Editor, pinch: Pinch, { distance, midpoint }: FingerSpan): void {
  const { startDistance, startZoom, midpoint: previous } = pinch
  editor.setHoveredNode(null)
  // Fingers that started on the same point give no ratio, so nothing is zoomed or panned.
  if (startDistance > 0) {
    // Relative to the pinch's start: from 200 to 300 pixels at zoom 1 gives 1.5. Zooming around
    // the previous midpoint and then panning by its movement keeps the content under the fingers.
    editor.setZoomAroundPoint((startZoom * distance) / startDistance, previous.x, previous.y)
    editor.pan(midpoint.x - previous.x, midpoint.y - previous.y)
  }
  // The midpoint advances with each move, whereas the start distance and zoom stay fixed.
  pinch.midpoint = midpoint
}
