/*
 * Computes where a child goes when its parent changes size. Each axis is handled independently by
 * its own constraint, and rounding happens only at the end.
 */
import type { Constraint } from '../records/layout-fields'
import type { BoundsRect, Size } from '../records/point'
import { isScalable } from '../records/vector-network'

const MIN_SIZE = 1

function constrainAxis(
  constraint: Constraint,
  position: number,
  size: number,
  oldLength: number,
  newLength: number,
): [position: number, size: number] {
  const growth = newLength - oldLength
  // Only sizes accepted by `isScalable` are changed, and they never shrink below `MIN_SIZE`;
  // others pass through as they are.
  const resized = (length: number) => (isScalable(size) ? Math.max(MIN_SIZE, length) : size)
  if (constraint === 'MAX') return [position + growth, size]
  if (constraint === 'CENTER') return [position + growth / 2, size]
  if (constraint === 'STRETCH') return [position, resized(size + growth)]
  // Scaling needs a positive old length to divide by. Otherwise the child stays unchanged. For a
  // parent going from 200 to 300, position 20 and size 50 become 30 and 75.
  if (constraint === 'SCALE' && oldLength > 0) {
    return [(position * newLength) / oldLength, resized((size * newLength) / oldLength)]
  }
  return [position, size]
}

/** A child's box after its parent was resized, rounded to whole units. */
export function applyConstraints(
  child: BoundsRect,
  oldParent: Size,
  newParent: Size,
  horizontal: Constraint,
  vertical: Constraint,
): BoundsRect {
  const [x, width] = constrainAxis(
    horizontal,
    child.x,
    child.width,
    oldParent.width,
    newParent.width,
  )
  const [y, height] = constrainAxis(
    vertical,
    child.y,
    child.height,
    oldParent.height,
    newParent.height,
  )
  return {
    x: Math.round(x),
    y: Math.round(y),
    width: Math.round(width),
    height: Math.round(height),
  }
}

export function scaleChildRect(child: BoundsRect, oldParent: Size, newParent: Size): BoundsRect {
  return applyConstraints(child, oldParent, newParent, 'SCALE', 'SCALE')
}
