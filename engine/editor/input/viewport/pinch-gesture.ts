/*
 * Zooms the canvas on a WebKit trackpad pinch. The start event records the current zoom, and each
 * change event stores the latest scale and centre and requests a frame. The frame callback applies
 * whatever is stored by then.
 */
import type { ScreenPoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import { createFrameRequest } from '../frame-request'
import { getCoords } from '../get-coords'

/** WebKit's trackpad pinch event, which the DOM typings lack. */
interface GestureEvent extends UIEvent {
  /** The zoom factor since the start of the gesture. */
  scale: number
  clientX: number
  clientY: number
}

declare global {
  interface HTMLElementEventMap {
    gesturechange: GestureEvent
  }
}

export function listenToPinchGestures(
  canvas: HTMLElement,
  editor: Editor,
  signal: AbortSignal,
): void {
  let startZoom = editor.state.zoom
  let scale = 1
  let center: ScreenPoint = { x: 0, y: 0 }

  const frame = createFrameRequest(() => {
    editor.setHoveredNode(null)
    // The scale counts from the gesture's start, so it multiplies the zoom recorded there: 2 times
    // 1.5 gives 3, however many events came between.
    editor.setZoomAroundPoint(startZoom * scale, center.x, center.y)
  })

  function onStart(event: Event): void {
    event.preventDefault()
    startZoom = editor.state.zoom
  }

  function onChange(event: GestureEvent): void {
    event.preventDefault()
    scale = event.scale
    center = getCoords(canvas, editor, event).screen
    frame.request()
  }

  const options = { passive: false, signal }
  canvas.addEventListener('gesturestart', onStart, options)
  canvas.addEventListener('gesturechange', onChange, options)
  canvas.addEventListener('gestureend', (event) => event.preventDefault(), options)
  // The signal removes the listeners, but a frame that was already requested has to be cancelled
  // separately.
  signal.addEventListener('abort', frame.cancel)
}
