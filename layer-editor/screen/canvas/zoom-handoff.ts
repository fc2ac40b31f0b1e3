/*
 * Covers the live canvas with a still copy while its backing store catches up with a new zoom.
 * Capturing draws the current picture into a second canvas and lays it in the container; releasing
 * checks the live canvas frame by frame and removes the copy once the sizes agree. Both work on
 * the same `snapshot` and `frame`, so a new capture first cancels a pending removal and drops the
 * earlier copy.
 */
import type { Island, IslandScreen } from '../../island/island'
import { discardCanvas } from '../preview/discard-canvas'
import { liveCanvasPlacement } from './live-canvas-placement'

const MAX_RELEASE_FRAMES = 60

type ZoomHandoff = Pick<
  IslandScreen,
  'captureZoomHandoff' | 'releaseZoomHandoff' | 'removeZoomHandoff'
>

/** A snapshot that covers the live canvas while that is resized for a new zoom. */
export function createZoomHandoff(island: Island, container: HTMLElement): ZoomHandoff {
  const findLiveCanvas = () => container.querySelector<HTMLCanvasElement>('.layer-editor-canvas')
  let snapshot: HTMLCanvasElement | null = null
  let frame = 0

  function removeZoomHandoff(): void {
    cancelAnimationFrame(frame)
    if (snapshot) discardCanvas(snapshot)
    snapshot = null
  }

  // Each step overwrites `frame`, so a single `cancelAnimationFrame` stops the whole chain.
  // Starting from 60, the size is checked in at most 60 frames, and removal follows one frame
  // after the last check. A canvas that is gone also ends the wait.
  function removeOnceResized(framesLeft: number): void {
    frame = requestAnimationFrame(() => {
      const canvas = findLiveCanvas()
      if (canvas && !hasDisplayedSize(canvas) && framesLeft > 1) removeOnceResized(framesLeft - 1)
      else frame = requestAnimationFrame(removeZoomHandoff)
    })
  }

  return {
    removeZoomHandoff,
    captureZoomHandoff() {
      removeZoomHandoff()
      const canvas = findLiveCanvas()
      // A canvas hidden by `visibility` gets no copy either, and a later release then does
      // nothing.
      if (!canvas?.checkVisibility({ visibilityProperty: true })) return
      snapshot = takeSnapshot(island, canvas)
      if (snapshot) container.append(snapshot)
    },
    releaseZoomHandoff() {
      cancelAnimationFrame(frame)
      if (snapshot) removeOnceResized(MAX_RELEASE_FRAMES)
    },
  }
}

function takeSnapshot(island: Island, canvas: HTMLCanvasElement): HTMLCanvasElement | null {
  const { renderer, state, graph, textEditor } = island.editor
  const { width, height, clientWidth, clientHeight } = canvas
  const snapshot = Object.assign(document.createElement('canvas'), { width, height })
  const context = snapshot.getContext('2d')
  if (!renderer || !context || clientWidth === 0) return null
  // WebGL has cleared the drawing buffer since the last frame was shown.
  renderer.renderFromEditorState(state, graph, textEditor, clientWidth, clientHeight, false)
  // This has to follow the render in the same task, before the browser can clear the drawing
  // buffer again.
  context.drawImage(canvas, 0, 0)
  snapshot.className = 'zoom-handoff'
  Object.assign(snapshot.style, liveCanvasPlacement(island))
  return snapshot
}

function hasDisplayedSize({
  width,
  height,
  clientWidth,
  clientHeight,
}: HTMLCanvasElement): boolean {
  const ratio = devicePixelRatio
  // At a ratio of 1.5, a canvas 801 CSS pixels wide counts as resized when its backing store is
  // 1202 wide, since 1201.5 rounds up.
  return width === Math.round(clientWidth * ratio) && height === Math.round(clientHeight * ratio)
}
