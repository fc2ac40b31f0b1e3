/*
 * Builds, combines and converts axis-aligned boxes in two forms: `Bounds` with minimum and maximum
 * edges, and `BoundsRect` with an origin and a size. Most unions start from inverted infinite
 * bounds, grow them in place point by point, and convert to a rectangle at the end. Rotated boxes
 * are first reduced to their corners. Functions differ in how they report an empty input: some
 * return null, others a zero rectangle.
 */
import type { NodeId } from '../records/node-id'
import type { Bounds, BoundsRect, PagePoint, Point, Size } from '../records/point'
import { Matrix3 } from './matrix3'
import { rotatedRectCorners } from './rotation'

/** Returns a node's box origin (`getBoxOrigin`), which is not its rotated top-left corner. */
export type BoxOriginGetter = (id: NodeId) => PagePoint

interface NodeEdges {
  left: number
  right: number
  top: number
  bottom: number
  centerX: number
  centerY: number
}

export function emptyBounds(): Bounds {
  // The infinities are inverted so that the first point added replaces all four edges. Starting
  // from zeros would wrongly include the origin.
  return { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
}

/** Grows `bounds` in place to include the point. */
export function extendBounds(bounds: Bounds, x: number, y: number): void {
  bounds.minX = Math.min(bounds.minX, x)
  bounds.minY = Math.min(bounds.minY, y)
  bounds.maxX = Math.max(bounds.maxX, x)
  bounds.maxY = Math.max(bounds.maxY, y)
}

export function boundsOfPoints(points: Iterable<Point>): Bounds {
  const bounds = emptyBounds()
  for (const { x, y } of points) extendBounds(bounds, x, y)
  return bounds
}

/** Empty bounds become a zero rectangle at the origin. */
export function boundsToRect({ minX, minY, maxX, maxY }: Bounds): BoundsRect {
  // Checking one edge is enough for bounds from `emptyBounds`, because extending them with a
  // finite point sets all edges together. Subtracting the infinities would give a size of
  // -Infinity.
  if (minX === Infinity) return { x: 0, y: 0, width: 0, height: 0 }
  return { x: minX, y: minY, width: maxX - minX, height: maxY - minY }
}

export function rectToBounds({ x, y, width, height }: BoundsRect): Bounds {
  return { minX: x, minY: y, maxX: x + width, maxY: y + height }
}

export function rectCenter({ x, y, width, height }: BoundsRect): Point {
  return { x: x + width / 2, y: y + height / 2 }
}

/** Whether the point lies in the rectangle, edges included. */
export function rectContains({ x, y, width, height }: BoundsRect, point: Point): boolean {
  return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height
}

/** The axis-aligned bounds of the four mapped corners. */
export function transformBounds(matrix: Matrix3, { minX, minY, maxX, maxY }: Bounds): Bounds {
  // All four corners are needed because under a rotation any of them can become an extreme; two
  // opposite corners would give a box that is too small.
  return boundsOfPoints([
    Matrix3.mapPoint(matrix, { x: minX, y: minY }),
    Matrix3.mapPoint(matrix, { x: maxX, y: minY }),
    Matrix3.mapPoint(matrix, { x: maxX, y: maxY }),
    Matrix3.mapPoint(matrix, { x: minX, y: maxY }),
  ])
}

export function boundsOfRects(rects: Iterable<BoundsRect>): BoundsRect {
  const bounds = emptyBounds()
  for (const { x, y, width, height } of rects) {
    extendBounds(bounds, x, y)
    // These rectangles are unrotated, so two opposite corners cover each one.
    extendBounds(bounds, x + width, y + height)
  }
  return boundsToRect(bounds)
}

/**
 * The first overload tells callers that the result can't be null when the second argument isn't,
 * which suits accumulating from null in a loop.
 */
export function unionBounds(a: Bounds | null, b: Bounds): Bounds
export function unionBounds(a: Bounds | null, b: Bounds | null): Bounds | null
export function unionBounds(a: Bounds | null, b: Bounds | null): Bounds | null {
  if (!a || !b) return a ?? b
  return {
    minX: Math.min(a.minX, b.minX),
    minY: Math.min(a.minY, b.minY),
    maxX: Math.max(a.maxX, b.maxX),
    maxY: Math.max(a.maxY, b.maxY),
  }
}

/** Null unless the overlap has an area: bounds that only touch don't intersect. */
export function intersectBounds(a: Bounds, b: Bounds): Bounds | null {
  const minX = Math.max(a.minX, b.minX)
  const minY = Math.max(a.minY, b.minY)
  const maxX = Math.min(a.maxX, b.maxX)
  const maxY = Math.min(a.maxY, b.maxY)
  // Bounds from 0 to 1 and from 1 to 2 give a minimum and maximum of 1, which the strict
  // comparison rejects.
  return minX < maxX && minY < maxY ? { minX, minY, maxX, maxY } : null
}

/** The axis-aligned edges of a box that is rotated about its center. */
export function rotatedNodeEdges(
  x: number,
  y: number,
  width: number,
  height: number,
  rotation: number,
): NodeEdges {
  const centerX = x + width / 2
  const centerY = y + height / 2
  // Without rotation the edges come straight from the box, with no trigonometric rounding. A box
  // of 100 by 50 at the origin, turned by 90 degrees, keeps its center (50, 25) and spans 25 to 75
  // across and -25 to 75 down.
  const { minX, minY, maxX, maxY } =
    rotation === 0
      ? rectToBounds({ x, y, width, height })
      : boundsOfPoints(rotatedRectCorners(centerX, centerY, width / 2, height / 2, rotation))
  return { left: minX, right: maxX, top: minY, bottom: maxY, centerX, centerY }
}

export function rotatedBoundsOfRecords(
  records: readonly (BoundsRect & { rotation: number })[],
): BoundsRect | null {
  // Null separates "no records" from a real rectangle of size zero at the origin, which
  // `boundsToRect` would return here.
  if (records.length === 0) return null
  const bounds = emptyBounds()
  for (const { x, y, width, height, rotation } of records) {
    const edges = rotatedNodeEdges(x, y, width, height, rotation)
    extendBounds(bounds, edges.left, edges.top)
    extendBounds(bounds, edges.right, edges.bottom)
  }
  return boundsToRect(bounds)
}

/** The union of the nodes' unrotated boxes on the page. */
export function absoluteBoundsOfNodes(
  nodes: readonly (Size & { id: NodeId })[],
  getBoxOrigin: BoxOriginGetter,
): BoundsRect {
  return boundsOfRects(
    nodes.map(({ id, width, height }) => ({ ...getBoxOrigin(id), width, height })),
  )
}

export function hasArea({ width, height }: Size): boolean {
  return width > 0 && height > 0
}

/** The bounds from (0, 0) to (width, height). */
export function localBox({ width, height }: Size): Bounds {
  return { minX: 0, minY: 0, maxX: width, maxY: height }
}
