import { clamp } from '../../../engine/document/records/clamp'
import { isSeparated } from '../gates'
import type { Island } from '../island'
import { cropViewport } from './crop-viewport'
import { commitZoomPreview, startZoomPreview } from './zoom-preview'

export const MIN_ZOOM = 0.02
export const MAX_ZOOM = 4

const ZOOM_STEP = 1.2
const WHEEL_PIXELS_PER_STEP = 100
const MAX_WHEEL_PIXELS = 240
const WHEEL_LINE_PIXELS = 16
const FALLBACK_WHEEL_PAGE_PIXELS = 800

export function displayedZoom(island: Island): number {
  return isSeparated(island) ? island.store.getState().workspaceZoom : island.editor.state.zoom
}

export function zoomWorkspaceTo(island: Island, requestedZoom: number): void {
  const zoom = clamp(requestedZoom, MIN_ZOOM, MAX_ZOOM)
  if (isSeparated(island)) {
    startZoomPreview(island, zoom)
  } else {
    const { width = 0, height = 0 } = island.screen?.measureStage()?.stage ?? {}
    island.editor.setZoomAroundPoint(zoom, width / 2, height / 2)
  }
}

/** Zooms in by a number of steps, or out by a negative one. */
export function stepZoom(island: Island, steps: number): void {
  zoomWorkspaceTo(island, (island.pendingZoom ?? displayedZoom(island)) * ZOOM_STEP ** steps)
}

/** Zooms only for Ctrl+wheel. The caller stops every wheel event from reaching the canvas. */
export function wheelZoom(
  island: Island,
  { ctrlKey, deltaY, deltaMode }: Pick<WheelEvent, 'ctrlKey' | 'deltaY' | 'deltaMode'>,
): void {
  if (!ctrlKey || deltaY === 0 || island.store.getState().revealPhase !== 'idle') return
  const pixels = clamp(deltaY * wheelUnit(island, deltaMode), -MAX_WHEEL_PIXELS, MAX_WHEEL_PIXELS)
  stepZoom(island, -pixels / WHEEL_PIXELS_PER_STEP)
}

/** Sets the zoom without a preview and lays the live canvas out for it. */
export async function setWorkspaceZoom(island: Island, requestedZoom: number): Promise<void> {
  commitZoomPreview(island)
  const zoom = clamp(requestedZoom, MIN_ZOOM, MAX_ZOOM)
  island.store.setState({ workspaceZoom: zoom, committedZoom: zoom })
  await island.screen?.afterUpdate()
  await island.screen?.nextFrame()
  cropViewport(island)
}

/** Pixels per unit of `WheelEvent.deltaMode`: 0 counts pixels, 1 lines and 2 pages. */
function wheelUnit(island: Island, deltaMode: number): number {
  if (deltaMode === 2)
    return island.screen?.measureStage()?.stage.height || FALLBACK_WHEEL_PAGE_PIXELS
  return deltaMode === 1 ? WHEEL_LINE_PIXELS : 1
}
