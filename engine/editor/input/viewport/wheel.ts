/*
 * Turns wheel events on the canvas into panning and zooming. Each event only adds to a pending pan
 * or zoom and requests a frame; the frame callback applies the sum to the editor and resets it.
 * Aborting the signal removes the listener and cancels the frame.
 */
import type { ScreenPoint } from '../../../document/records/point'
import type { Editor } from '../../create-editor'
import { createFrameRequest } from '../frame-request'
import { getCoords } from '../get-coords'

const PIXEL_MODE = { pixelsPerUnit: 1, zoomExponentPerUnit: 0.002 }
/** Indexed by `WheelEvent.deltaMode`: pixels, lines, pages. */
const DELTA_MODES = [
  PIXEL_MODE,
  { pixelsPerUnit: 40, zoomExponentPerUnit: 0.05 },
  { pixelsPerUnit: 800, zoomExponentPerUnit: 1 },
]
const ZOOM_GAIN = 1.25
/** Apple trackpads report a pinch as a Ctrl-wheel with very small deltas. */
const APPLE_PINCH_BOOST = 10

/** The wheel pans, and zooms with Ctrl or Meta. Events add up and apply once per frame. */
export function listenToWheel(canvas: HTMLElement, editor: Editor, signal: AbortSignal): void {
  const isApple = /Mac|iPhone|iPad|iPod/.test(navigator.platform)
  let pendingPan = { x: 0, y: 0 }
  let pendingZoom: { scale: number; center: ScreenPoint } | null = null

  const frame = createFrameRequest(() => {
    editor.setHoveredNode(null)
    // Zoom wins: a frame that gathered both kinds of events drops its pan.
    if (pendingZoom) {
      const { scale, center } = pendingZoom
      editor.setZoomAroundPoint(editor.state.zoom * scale, center.x, center.y)
    } else {
      editor.pan(pendingPan.x, pendingPan.y)
    }
    pendingPan = { x: 0, y: 0 }
    pendingZoom = null
  })

  function onWheel(event: WheelEvent): void {
    event.preventDefault()
    const { pixelsPerUnit, zoomExponentPerUnit } = DELTA_MODES[event.deltaMode] ?? PIXEL_MODE
    if (event.ctrlKey || event.metaKey) {
      const boost = event.ctrlKey && isApple ? APPLE_PINCH_BOOST : 1
      // Exponents add up as scales multiply, so equal scrolls in and out cancel. In pixel mode
      // without boost, a deltaY of -100 gives 2 ** 0.25, about 1.19.
      const scale = 2 ** (-event.deltaY * zoomExponentPerUnit * boost * ZOOM_GAIN)
      pendingZoom = {
        scale: (pendingZoom?.scale ?? 1) * scale,
        center: getCoords(canvas, editor, event).screen,
      }
    } else {
      pendingPan.x -= event.deltaX * pixelsPerUnit
      pendingPan.y -= event.deltaY * pixelsPerUnit
    }
    frame.request()
  }

  // A passive listener could not prevent the browser's own scrolling and page zoom.
  canvas.addEventListener('wheel', onWheel, { passive: false, signal })
  signal.addEventListener('abort', frame.cancel)
}
