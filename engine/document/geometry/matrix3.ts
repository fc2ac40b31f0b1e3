/*
 * Builds, composes, inverts and applies 3×3 matrices for transforms in the plane. Points are
 * column vectors, so the offset sits in m2 and m5, and a product applies its right-hand matrix
 * first. The operations leave their arguments unchanged and return new arrays or points. The
 * exported constant shares its name with the type, so one import gives both.
 */
import type { Point } from '../records/point'

/** Row-major: [m0 m1 m2; m3 m4 m5; m6 m7 m8]. */
export type Matrix3 = [number, number, number, number, number, number, number, number, number]

function identity(): Matrix3 {
  return [1, 0, 0, 0, 1, 0, 0, 0, 1]
}

function product(a: Readonly<Matrix3>, b: Readonly<Matrix3>): Matrix3 {
  return [
    a[0] * b[0] + a[1] * b[3] + a[2] * b[6],
    a[0] * b[1] + a[1] * b[4] + a[2] * b[7],
    a[0] * b[2] + a[1] * b[5] + a[2] * b[8],
    a[3] * b[0] + a[4] * b[3] + a[5] * b[6],
    a[3] * b[1] + a[4] * b[4] + a[5] * b[7],
    a[3] * b[2] + a[4] * b[5] + a[5] * b[8],
    a[6] * b[0] + a[7] * b[3] + a[8] * b[6],
    a[6] * b[1] + a[7] * b[4] + a[8] * b[7],
    a[6] * b[2] + a[7] * b[5] + a[8] * b[8],
  ]
}

/** The product from left to right, so the last matrix applies to a point first. */
function multiply(...[first, ...rest]: Readonly<Matrix3>[]): Matrix3 {
  // Copies the first matrix, so that a call with a single argument still returns a new array.
  return first ? rest.reduce<Matrix3>(product, [...first]) : identity()
}

function translated(tx: number, ty: number): Matrix3 {
  return [1, 0, tx, 0, 1, ty, 0, 0, 1]
}

/**
 * The last column keeps the pivot (px, py) in place: a quarter turn about (1, 0) has the offset
 * (1, -1), which leaves (1, 0) there and takes (2, 0) to (1, 1).
 */
function rotated(radians: number, px = 0, py = 0): Matrix3 {
  const cos = Math.cos(radians)
  const sin = Math.sin(radians)
  return [cos, -sin, sin * py + (1 - cos) * px, sin, cos, -sin * px + (1 - cos) * py, 0, 0, 1]
}

function scaled(sx: number, sy: number, px = 0, py = 0): Matrix3 {
  return [sx, 0, px - sx * px, 0, sy, py - sy * py, 0, 0, 1]
}

function invert([a, b, c, d, e, f, g, h, i]: Readonly<Matrix3>): Matrix3 | null {
  const determinant = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g)
  // A matrix that flattens the plane, such as `scaled(0, 1)`, has no inverse. The test is exact,
  // so a nearly flat matrix gives very large entries instead of null.
  if (determinant === 0) return null
  return [
    (e * i - f * h) / determinant,
    (c * h - b * i) / determinant,
    (b * f - c * e) / determinant,
    (f * g - d * i) / determinant,
    (a * i - c * g) / determinant,
    (c * d - a * f) / determinant,
    (d * h - e * g) / determinant,
    (b * g - a * h) / determinant,
    (a * e - b * d) / determinant,
  ]
}

function mapPoint(m: Readonly<Matrix3>, { x, y }: Point): Point {
  // With the bottom row 0, 0, 1 this is 1 and the division changes nothing; it matters for
  // perspective matrices.
  const w = m[6] * x + m[7] * y + m[8]
  return { x: (m[0] * x + m[1] * y + m[2]) / w, y: (m[3] * x + m[4] * y + m[5]) / w }
}

/** Maps a flat list [x0, y0, x1, y1, …] into a new one. */
function mapPoints(matrix: Readonly<Matrix3>, coordinates: readonly number[]): number[] {
  if (coordinates.length % 2 !== 0) throw new Error('mapPoints requires even length [x,y,...].')
  const mapped: number[] = []
  for (let index = 0; index < coordinates.length; index += 2) {
    const { x, y } = mapPoint(matrix, { x: coordinates[index]!, y: coordinates[index + 1]! })
    mapped.push(x, y)
  }
  return mapped
}

export const Matrix3 = {
  identity,
  multiply,
  translated,
  rotated,
  scaled,
  invert,
  mapPoint,
  mapPoints,
}
