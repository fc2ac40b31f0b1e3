/*
 * Converts and normalizes angles and rotates points about a pivot. With y pointing down, positive
 * angles turn clockwise.
 */
import type { Point } from '../records/point'

export function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

export function toDegrees(radians: number): number {
  return (radians * 180) / Math.PI
}

/** The same angle in [0, 360). */
export function normalizeDegrees(degrees: number): number {
  // The remainder keeps the sign of its left operand, hence the second step: -90 becomes 270, and
  // 360 becomes 0.
  return ((degrees % 360) + 360) % 360
}

export function rotatePoint(x: number, y: number, px: number, py: number, radians: number): Point {
  const cos = Math.cos(radians)
  const sin = Math.sin(radians)
  return { x: px + (x - px) * cos - (y - py) * sin, y: py + (x - px) * sin + (y - py) * cos }
}

/** The corners, clockwise from the top-left one. */
export function rotatedRectCorners(
  centerX: number,
  centerY: number,
  halfWidth: number,
  halfHeight: number,
  degrees: number,
): [Point, Point, Point, Point] {
  const radians = toRadians(degrees)
  const corner = (dx: number, dy: number) =>
    rotatePoint(centerX + dx, centerY + dy, centerX, centerY, radians)
  // The order refers to the unrotated box: after a half turn, the first corner lies at the bottom
  // right.
  return [
    corner(-halfWidth, -halfHeight),
    corner(halfWidth, -halfHeight),
    corner(halfWidth, halfHeight),
    corner(-halfWidth, halfHeight),
  ]
}
