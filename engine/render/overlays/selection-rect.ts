import type { Canvas } from 'canvaskit-wasm'
import type { Rgb } from '../../document/records/color'
import type { Bounds } from '../../document/records/point'
import type { SelectionTheme } from '../../document/records/state/overlay-hints'
import { type OverlayPass, overlayFill, overlayStroke } from './overlay-pass'

interface SelectionStroke {
  /** Color and opacity apply only without a selection theme. */
  color: Rgb
  opacity?: number
  /** One screen pixel in the canvas's current units. */
  pixel?: number
}

/** Outlines a box: in one color, or with the theme's outer line around its inner one. */
export function drawSelectionRect(
  pass: Pick<OverlayPass, 'paints' | 'selectionTheme'>,
  canvas: Canvas,
  bounds: Bounds,
  { color, opacity = 1, pixel = 1 }: SelectionStroke,
): void {
  const theme = pass.selectionTheme
  const { minX, minY, maxX, maxY } = theme ? snapToDevicePixels(canvas, bounds) : bounds
  function strokeAt(outset: number, lineColor: Rgb, alpha: number): void {
    const paint = overlayStroke(pass, lineColor, alpha, pixel)
    canvas.drawRect4f(minX - outset, minY - outset, maxX + outset, maxY + outset, paint)
  }
  if (theme) {
    strokeAt(pixel / 2, theme.outer, 1)
    strokeAt(-pixel / 2, theme.inner, 1)
  } else {
    strokeAt(0, color, opacity)
  }
}

/** A vertical line, one screen pixel in each of the theme's tones. */
export function drawTwoToneBar(
  pass: Pick<OverlayPass, 'paints'>,
  canvas: Canvas,
  line: Bounds,
  { inner, outer }: SelectionTheme,
  pixel: number,
): void {
  const { minX: x, minY, maxY } = snapToDevicePixels(canvas, line)
  canvas.drawRect4f(x - pixel, minY, x, maxY, overlayFill(pass, outer))
  canvas.drawRect4f(x, minY, x + pixel, maxY, overlayFill(pass, inner))
}

/** Keeps anti-aliasing from blending an outline's two tones. Rotated boxes are not snapped. */
export function snapToDevicePixels(canvas: Canvas, bounds: Bounds): Bounds {
  const [scaleX = 1, skewX, originX = 0, skewY, scaleY = 1, originY = 0] = canvas.getTotalMatrix()
  if (skewX || skewY) return bounds
  const snapX = (x: number) => (Math.round(x * scaleX + originX) - originX) / scaleX
  const snapY = (y: number) => (Math.round(y * scaleY + originY) - originY) / scaleY
  return {
    minX: snapX(bounds.minX),
    minY: snapY(bounds.minY),
    maxX: snapX(bounds.maxX),
    maxY: snapY(bounds.maxY),
  }
}
