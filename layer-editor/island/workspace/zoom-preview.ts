import type { Island } from '../island'
import { commitEditorViewport, cropViewport } from './crop-viewport'

const ZOOM_SETTLE_MS = 1000

/** Shows a zoom by scaling; the live canvas is laid out again only once the input has settled. */
export function startZoomPreview(island: Island, zoom: number): void {
  const isFrameRequested = island.pendingZoom !== null
  island.screen?.removeZoomHandoff()
  island.pendingZoom = zoom
  island.store.setState({ zoomPreviewing: true })
  if (!isFrameRequested) void showPendingZoomNextFrame(island)
  clearTimeout(island.zoomSettleTimer)
  island.zoomSettleTimer = setTimeout(() => commitZoomPreview(island), ZOOM_SETTLE_MS)
}

export function commitZoomPreview(island: Island): void {
  if (!island.store.getState().zoomPreviewing) return
  clearTimeout(island.zoomSettleTimer)
  showPendingZoom(island)
  island.screen?.captureZoomHandoff()
  island.store.setState({ zoomPreviewing: false })
  commitEditorViewport(island)
  void cropAfterUpdate(island)
}

async function showPendingZoomNextFrame(island: Island): Promise<void> {
  await island.screen?.nextFrame()
  if (!island.disposed) showPendingZoom(island)
}

function showPendingZoom(island: Island): void {
  const workspaceZoom = island.pendingZoom
  island.pendingZoom = null
  if (workspaceZoom === null) return
  const { workspaceOffset, workspaceZoom: previousZoom } = island.store.getState()
  // Keeps what is at the stage's center. With a fixed offset, zooming out after a pan would leave
  // the whole workspace off screen.
  const factor = workspaceZoom / previousZoom
  island.store.setState({
    workspaceZoom,
    workspaceOffset: { x: workspaceOffset.x * factor, y: workspaceOffset.y * factor },
  })
}

async function cropAfterUpdate(island: Island): Promise<void> {
  await island.screen?.afterUpdate()
  if (!island.store.getState().zoomPreviewing) cropViewport(island)
  island.screen?.releaseZoomHandoff()
}
