/*
 * Draws what the user sees during a drag: snap guides, the selection marquee and the line where a
 * layout child would be inserted. The input is in page coordinates and is converted to screen
 * coordinates before drawing, so line widths don't depend on the zoom. Without input, each
 * function draws nothing.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import { rotatePoint, toRadians } from '../../document/geometry/rotation'
import type { BoundsRect, PagePoint } from '../../document/records/point'
import type { LayoutInsertIndicator, SnapGuide } from '../../document/records/state/overlay-hints'
import {
  marqueeFillOpacity,
  selectionColor,
  snapGuideColor,
} from '../../document/records/state/overlay-style'
import { type OverlayPass, overlayFill, overlayStroke } from './overlay-pass'
import { pageToScreen } from './screen-space'
import { drawSelectionRect } from './selection-rect'

const INSERT_INDICATOR_WIDTH = 2

export function drawSnapGuides(
  pass: OverlayPass,
  canvas: Canvas,
  guides: readonly SnapGuide[] = [],
): void {
  for (const { axis, position, from, to } of guides) {
    // A guide on the x axis is a vertical line: `position` is its x, and `from` and `to` are its
    // ends in y.
    const pointAt = (along: number) =>
      axis === 'x' ? { x: position, y: along } : { x: along, y: position }
    drawPageLine(pass, canvas, pointAt(from), pointAt(to), overlayStroke(pass, snapGuideColor))
  }
}

export function drawMarquee(pass: OverlayPass, canvas: Canvas, marquee?: BoundsRect | null): void {
  // A drag that has not yet moved in both directions has no area to show.
  if (!marquee || marquee.width <= 0 || marquee.height <= 0) return
  const { viewport, selectionTheme } = pass
  const { x, y } = pageToScreen(viewport, marquee)
  // Only the corner goes through `pageToScreen`. The size is a distance, so it is scaled by the
  // zoom without the viewport's offset.
  const maxX = x + marquee.width * viewport.zoom
  const maxY = y + marquee.height * viewport.zoom
  const fill = overlayFill(pass, selectionTheme?.inner ?? selectionColor, marqueeFillOpacity)
  canvas.drawRect4f(x, y, maxX, maxY, fill)
  drawSelectionRect(pass, canvas, { minX: x, minY: y, maxX, maxY }, { color: selectionColor })
}

export function drawLayoutInsertIndicator(
  pass: OverlayPass,
  canvas: Canvas,
  indicator?: LayoutInsertIndicator | null,
): void {
  if (!indicator) return
  const { x, y, length, direction, rotation } = indicator
  // The end before rotation: from (10, 20), a HORIZONTAL line of length 100 ends at (110, 20). It
  // is then turned around the start, which stays in place.
  const end = direction === 'HORIZONTAL' ? { x: x + length, y } : { x, y: y + length }
  drawPageLine(
    pass,
    canvas,
    { x, y },
    rotatePoint(end.x, end.y, x, y, toRadians(rotation)),
    overlayStroke(pass, selectionColor, 1, INSERT_INDICATOR_WIDTH),
  )
}

function drawPageLine(
  { viewport }: OverlayPass,
  canvas: Canvas,
  from: PagePoint,
  to: PagePoint,
  paint: Paint,
): void {
  const start = pageToScreen(viewport, from)
  const end = pageToScreen(viewport, to)
  canvas.drawLine(start.x, start.y, end.x, end.y, paint)
}
