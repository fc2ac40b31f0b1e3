/*
 * Draws a filled, rounded box and then a text over it. The caller lays out both in screen
 * coordinates, since nothing here measures the text or fits the box to it.
 */
import type { Canvas, Font } from 'canvaskit-wasm'
import type { Color, Rgb } from '../../document/records/color'
import type { BoundsRect, ScreenPoint } from '../../document/records/point'
import { drawLabelText } from './label-text'
import { type OverlayPass, overlayFill, WHITE } from './overlay-pass'

interface LabelPill {
  text: string
  font: Font
  color: Rgb
  /** The box's opacity; 1 by default. */
  alpha?: number
  /** Defaults to white. */
  textColor?: Color
  /**
   * Must be large enough for the text, which is not clipped to it.
   */
  box: BoundsRect
  radius: number
  /** Where the text's baseline starts. */
  textOrigin: ScreenPoint
}

/** Text on a colored, rounded box. */
export function drawLabelPill(pass: OverlayPass, canvas: Canvas, pill: LabelPill): void {
  const { text, font, color, alpha, textColor, box, radius, textOrigin } = pill
  const library = pass.graphicsLibrary
  const rect = library.XYWHRect(box.x, box.y, box.width, box.height)
  canvas.drawRRect(library.RRectXY(rect, radius, radius), overlayFill(pass, color, alpha))
  // The text has its own opacity, taken from `textColor`, so the box's `alpha` doesn't fade it.
  const textPaint = overlayFill(pass, textColor ?? WHITE, textColor?.a)
  drawLabelText(pass.text, canvas, font, text, textOrigin, textPaint)
}
