/*
 * Lets the user mark a rectangle on a repair surface of a separated document. Toggling the mode
 * opens the clean view, and a drag then passes through begin, move and finish, which share
 * `regionDrag` and `regionSelection` in the store. The pointer that began a drag owns it until the
 * end, and the rectangle keeps fractional coordinates until then.
 */
import { boundsOfPoints, boundsToRect } from '../../engine/document/geometry/bounds'
import { isBusy, isSeparated } from '../island/gates'
import type { Island } from '../island/island'
import { isBlockedByBitmapEdit } from '../island/notice'
import { REGION_SELECTION_OFF, REPAIR_MODE_OFF, type RepairSurface } from '../island/state'
import { switchResultView } from '../island/workspace/switch-view'
import { showHiddenPanel } from '../island/workspace/toggle-panel'
import { clampToPixels, type RasterPoint } from '../painting/raster'

/**
 * In whole pixels, and required of both sides after rounding.
 */
const MIN_REGION_SIZE = 2

export function canSelectRegion(island: Island): boolean {
  return isSeparated(island) && !isBusy(island)
}

export async function toggleRegionSelection(island: Island): Promise<void> {
  if (!canSelectRegion(island) || isBlockedByBitmapEdit(island, '使用矩形选择框')) return
  if (island.store.getState().regionSelectionMode) {
    island.store.setState(REGION_SELECTION_OFF)
  } else {
    // In repair mode and in the clean view, panels can't be shown or hidden.
    island.store.setState(REPAIR_MODE_OFF)
    showHiddenPanel(island, 'reconstructed')
    // Showing the only panel switches the view, which ends a region selection.
    island.store.setState({ regionSelectionMode: true })
    await switchResultView(island, 'clean')
  }
}

export function beginRegionDrag(
  { store }: Island,
  surface: RepairSurface,
  pointerId: number,
  start: RasterPoint,
): void {
  // Outside the mode no drag is recorded, so later moves and releases find nothing to act on.
  if (!store.getState().regionSelectionMode) return
  store.setState({
    regionDrag: { surface, pointerId, start },
    regionSelection: { surface, rect: { x: start.x, y: start.y, width: 0, height: 0 } },
  })
}

export function moveRegionDrag({ store }: Island, pointerId: number, point: RasterPoint): void {
  const drag = store.getState().regionDrag
  // Also returns when no drag is running, as the owner is then undefined.
  if (drag?.pointerId !== pointerId) return
  // Taking the bounds of both points allows dragging in any direction without negative sizes.
  const rect = boundsToRect(boundsOfPoints([drag.start, point]))
  store.setState({ regionSelection: { surface: drag.surface, rect } })
}

/** Rounds the selection out to whole pixels, or drops one that is too small. */
export function finishRegionDrag(
  { store }: Island,
  pointerId: number,
  end: RasterPoint | null,
): void {
  const { regionDrag: drag, currentDocument } = store.getState()
  if (drag?.pointerId !== pointerId) return
  // Without an end point the span shrinks to the start, so the selection is dropped as too small.
  const spanned = boundsToRect(boundsOfPoints([drag.start, end ?? drag.start]))
  const rect = clampToPixels(spanned, currentDocument.canvas)
  const isLargeEnough = rect !== null && Math.min(rect.width, rect.height) >= MIN_REGION_SIZE
  store.setState({
    regionDrag: null,
    regionSelection: isLargeEnough ? { surface: drag.surface, rect } : null,
  })
}
