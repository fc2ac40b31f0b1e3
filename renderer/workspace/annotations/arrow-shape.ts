import type { ImageAnnotation } from './image-annotation'
import { clampToRange, type ImagePoint, type PixelPoint, type Size } from './spaces'

export const MARK_COLOR = '#e53935'

const HEAD_HALF_ANGLE = Math.PI / 6
const MIN_LINE_SCREEN_PIXELS = 2

type Arrow = Pick<ImageAnnotation, 'x' | 'y' | 'endX' | 'endY'>

/** The curve's control point; horizontal arrows bow upward in both directions. */
export function arrowControlPoint({ x, y, endX = x, endY = y }: Arrow): ImagePoint {
  const dx = endX - x
  const dy = endY - y
  const length = Math.hypot(dx, dy) || 1
  const bow = clampToRange(0.16 * length, 0.035, 0.09)
  const side = Math.abs(dx) >= Math.abs(dy) && dx >= 0 ? -1 : 1
  return {
    x: x + dx / 2 - (dy / length) * bow * side,
    y: y + dy / 2 + (dx / length) * bow * side,
  }
}

/** The line width of arrows, in image pixels, for an image shown at the given scale. */
export function markLineWidth(image: Size, scale: number): number {
  return Math.max(2, 0.005 * Math.min(image.width, image.height), MIN_LINE_SCREEN_PIXELS / scale)
}

/**
 * The arrow as two SVG paths in image pixels. The editor and the snapshot both draw these paths, so
 * they always point at the same spot.
 */
export function arrowPaths(
  arrow: Arrow,
  image: Size,
  lineWidth: number,
): { line: string; head: string } {
  const start = toPixels(arrow, image)
  const control = toPixels(arrowControlPoint(arrow), image)
  const tip = toPixels({ x: arrow.endX ?? arrow.x, y: arrow.endY ?? arrow.y }, image)
  const direction = Math.atan2(tip.y - control.y, tip.x - control.x)
  const headCorner = (angle: number): PixelPoint => ({
    x: tip.x - 4 * lineWidth * Math.cos(direction + angle),
    y: tip.y - 4 * lineWidth * Math.sin(direction + angle),
  })
  return {
    line: `M${formatPoint(start)}Q${formatPoint(control)} ${formatPoint(tip)}`,
    head: `M${formatPoint(tip)}L${formatPoint(headCorner(-HEAD_HALF_ANGLE))}L${formatPoint(headCorner(HEAD_HALF_ANGLE))}Z`,
  }
}

function toPixels(point: ImagePoint, image: Size): PixelPoint {
  return { x: point.x * image.width, y: point.y * image.height }
}

function formatPoint({ x, y }: PixelPoint): string {
  return `${x} ${y}`
}
