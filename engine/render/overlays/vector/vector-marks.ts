import type { Canvas } from 'canvaskit-wasm'
import type { Rgb } from '../../../document/records/color'
import type { PagePoint } from '../../../document/records/point'
import { selectionColor } from '../../../document/records/state/overlay-style'
import { type OverlayPass, overlayFill, overlayStroke, WHITE } from '../overlay-pass'
import { pageToScreen } from '../screen-space'

/** The color of the thin line that traces a path being drawn or edited. */
export const PATH_OUTLINE_COLOR: Readonly<Rgb> = { r: 0.698, g: 0.698, b: 0.698 }
export const VERTEX_RADIUS = 3

/** A filled circle with a rim in the selection color. */
export function drawKnob(
  pass: OverlayPass,
  canvas: Canvas,
  center: PagePoint,
  radius: number,
  { fill = WHITE, rimOpacity = 1 } = {},
): void {
  const { x, y } = pageToScreen(pass.viewport, center)
  canvas.drawCircle(x, y, radius, overlayFill(pass, fill))
  canvas.drawCircle(x, y, radius, overlayStroke(pass, selectionColor, rimOpacity))
}

export function drawHandleLine(
  pass: OverlayPass,
  canvas: Canvas,
  vertex: PagePoint,
  tip: PagePoint,
  color: Rgb,
  opacity = 1,
): void {
  const from = pageToScreen(pass.viewport, vertex)
  const to = pageToScreen(pass.viewport, tip)
  canvas.drawLine(from.x, from.y, to.x, to.y, overlayStroke(pass, color, opacity))
}
