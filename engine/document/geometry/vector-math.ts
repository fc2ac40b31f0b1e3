import type { Point } from '../records/point'

/** A vector shorter than this has no direction. */
const MIN_DIRECTED_LENGTH = 1e-6

export const zeroVector = (): Point => ({ x: 0, y: 0 })

export function isZeroVector({ x, y }: Point): boolean {
  return x === 0 && y === 0
}

export function addPoints(a: Point, b: Point): Point {
  return { x: a.x + b.x, y: a.y + b.y }
}

export function subtractPoints(a: Point, b: Point): Point {
  return { x: a.x - b.x, y: a.y - b.y }
}

export function scaleVector({ x, y }: Point, factor: number): Point {
  return { x: x * factor, y: y * factor }
}

export function negate(vector: Point): Point {
  return subtractPoints(zeroVector(), vector)
}

export function dot(a: Point, b: Point): number {
  return a.x * b.x + a.y * b.y
}

export function vectorLength({ x, y }: Point): number {
  return Math.hypot(x, y)
}

export function distanceBetween(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/** The unit vector, or null when the vector is too short to have a direction. */
export function directionOf(vector: Point): Point | null {
  const length = vectorLength(vector)
  return length > MIN_DIRECTED_LENGTH ? { x: vector.x / length, y: vector.y / length } : null
}

/** The part of the tangent that points away from the opposite handle. */
export function projectOnHandleAxis(tangent: Point, opposite: Point): Point {
  const axis = directionOf(negate(opposite))
  return axis ? scaleVector(axis, Math.max(0, dot(tangent, axis))) : tangent
}
