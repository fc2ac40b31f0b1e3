import type { CSSProperties } from 'react'
import type { BoundsRect, Size } from '../../../engine/document/records/point'

/** Places a rectangle of the canvas in an element that shows the whole canvas, at any zoom. */
export function percentBounds({ x, y, width, height }: BoundsRect, canvas: Size): CSSProperties {
  const percent = (length: number, whole: number) => `${(length / whole) * 100}%`
  return {
    left: percent(x, canvas.width),
    top: percent(y, canvas.height),
    width: percent(width, canvas.width),
    height: percent(height, canvas.height),
  }
}
