/*
 * Turns pointer drags over an image into a rectangular region selection. Each event is converted
 * to a canvas point and handed, with its pointer id, to beginRegionDrag, moveRegionDrag or
 * finishRegionDrag. The rectangle itself lives in the island state and comes back from there to be
 * drawn as a percentage box.
 */
import type { PointerEvent } from 'react'
import type { RepairSurface } from '../../island/state'
import { clampToRaster, toRasterPoint } from '../../painting/raster'
import { beginRegionDrag, finishRegionDrag, moveRegionDrag } from '../../repair/select-region'
import { useIsland, useIslandState } from '../island-context'
import { percentBounds } from './percent-bounds'
import './region.css'

const LABELS = { source: '原图矩形选择区域', clean: '背景图矩形选择区域' }

/** Lies over an image while the rectangle selection tool is on. */
export function RegionSurface({ surface }: { surface: RepairSurface }) {
  const island = useIsland()
  const isSelecting = useIslandState((state) => state.regionSelectionMode)
  const canvasSize = useIslandState((state) => state.currentDocument.canvas)
  // There is one selection for both surfaces, so a surface shows a box only if the selection was
  // made on it.
  const rect = useIslandState(({ regionSelection }) =>
    regionSelection?.surface === surface ? regionSelection.rect : null,
  )
  if (!isSelecting) return null

  function pointOf(event: PointerEvent) {
    const point = toRasterPoint(event, event.currentTarget.getBoundingClientRect(), canvasSize)
    // Clamping keeps the rectangle on the canvas when a point falls outside it. A missing point is
    // passed through unchanged.
    return point && clampToRaster(point, canvasSize)
  }
  // Unlike a press or a move, the end of a drag is reported even without a point, so the drag is
  // never left open by a release or a cancel.
  const finish = (event: PointerEvent) => finishRegionDrag(island, event.pointerId, pointOf(event))
  return (
    <section
      className="region-surface"
      aria-label={LABELS[surface]}
      data-region-surface={surface}
      onPointerDown={(event) => {
        const point = pointOf(event)
        if (event.button !== 0 || !point) return
        beginRegionDrag(island, surface, event.pointerId, point)
        // Capture lets the drag continue and end here when the pointer leaves the image.
        event.currentTarget.setPointerCapture(event.pointerId)
      }}
      onPointerMove={(event) => {
        const point = pointOf(event)
        if (point) moveRegionDrag(island, event.pointerId, point)
      }}
      onPointerUp={finish}
      onPointerCancel={finish}
    >
      {rect && <div className="region-box" style={percentBounds(rect, canvasSize)} />}
    </section>
  )
}
