/*
 * Computes axis-aligned boxes around vector shapes in two ways. For encoded paths it takes in the
 * stored points as they are, so the box can be larger than the curve. For a vector network it
 * starts from the vertices and adds the points where a curve turns back in x or y.
 */
import {
  FLOAT_BYTES,
  forEachPathCommand,
  type GeometryPath,
  POINT_BYTES,
} from '../records/geometry-path'
import type { BoundsRect } from '../records/point'
import type { VectorNetwork } from '../records/vector-network'
import { boundsOfPoints, boundsToRect, emptyBounds, extendBounds } from './bounds'

/** One coordinate of a cubic Bézier curve's four control points. */
type Cubic = readonly [number, number, number, number]

const EPSILON = 1e-12

/** The bounds of all points of the paths, control points included; null when there is none. */
export function geometryPathBounds(paths: readonly GeometryPath[]): BoundsRect | null {
  const bounds = emptyBounds()
  for (const { commandsBlob: blob } of paths) {
    // The blob may be a window into a larger buffer, so the view needs its offset and length.
    const view = new DataView(blob.buffer, blob.byteOffset, blob.byteLength)
    forEachPathCommand(blob, (_opcode, start, end) => {
      // Stops at the blob's end too, since reading past it in a truncated blob would throw.
      for (let at = start; at + POINT_BYTES <= Math.min(end, blob.length); at += POINT_BYTES) {
        extendBounds(bounds, view.getFloat32(at, true), view.getFloat32(at + FLOAT_BYTES, true))
      }
    })
  }
  return bounds.minX === Infinity ? null : boundsToRect(bounds)
}

function cubicAt([p0, p1, p2, p3]: Cubic, t: number): number {
  const u = 1 - t
  return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3
}

/**
 * Solves a·t² + b·t + c = 0, the derivative divided by 3. For [0, 1, 1, 0], a is 0 and b is -2, so
 * the linear case gives t = 0.5, where the curve peaks at 0.75.
 */
function derivativeRoots([p0, p1, p2, p3]: Cubic): number[] {
  const a = -p0 + 3 * p1 - 3 * p2 + p3
  const b = 2 * (p0 - 2 * p1 + p2)
  const c = p1 - p0
  if (Math.abs(a) < EPSILON) return Math.abs(b) > EPSILON ? [-c / b] : []
  const discriminant = b * b - 4 * a * c
  if (discriminant < 0) return []
  const root = Math.sqrt(discriminant)
  return [(-b + root) / (2 * a), (-b - root) / (2 * a)]
}

/** The tight bounds of the vertices and of the curves between them. */
export function vectorNetworkBounds({
  vertices,
  segments,
}: Pick<VectorNetwork, 'vertices' | 'segments'>): BoundsRect {
  const bounds = boundsOfPoints(vertices)
  for (const { start, end, tangentStart, tangentEnd } of segments) {
    const from = vertices[start]
    const to = vertices[end]
    if (!from || !to) continue
    const xs: Cubic = [from.x, from.x + tangentStart.x, to.x + tangentEnd.x, to.x]
    const ys: Cubic = [from.y, from.y + tangentStart.y, to.y + tangentEnd.y, to.y]
    for (const t of [...derivativeRoots(xs), ...derivativeRoots(ys)]) {
      // Roots outside this range are not on the segment, and its ends are vertices already
      // counted.
      if (t > 0 && t < 1) extendBounds(bounds, cubicAt(xs, t), cubicAt(ys, t))
    }
  }
  return boundsToRect(bounds)
}
