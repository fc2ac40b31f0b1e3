/*
 * Draws a square rotated by 45 degrees about its center, within a saved canvas state so that later
 * drawing is not rotated.
 */
import type { Canvas, Paint } from 'canvaskit-wasm'
import type { ScreenPoint } from '../../document/records/point'
import { withSavedCanvas } from '../library/canvas-state'

/** A square standing on a corner. */
export function drawDiamond(
  canvas: Canvas,
  { x, y }: ScreenPoint,
  halfDiagonal: number,
  paint: Paint,
): void {
  // Half of the square's side: a half diagonal of 5 gives about 3.54.
  const half = halfDiagonal / Math.SQRT2
  withSavedCanvas(canvas, () => {
    canvas.rotate(45, x, y)
    canvas.drawRect4f(x - half, y - half, x + half, y + half, paint)
  })
}
