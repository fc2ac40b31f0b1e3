import type { BoundsRect, LocalPoint, PagePoint, Point, Size } from '../records/point'
import type { NodeLookup, NodePlacement, SceneNode } from '../records/scene-node'
import { boundsToRect, localBox, transformBounds } from './bounds'
import { Matrix3 } from './matrix3'
import { normalizeDegrees, rotatePoint, toDegrees, toRadians } from './rotation'

export type HandleName = 'nw' | 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w'

interface TransformDecomposition {
  /** The node's own top-left corner. */
  x: number
  y: number
  /** `boundX`, `boundY`, `width` and `height` are the transformed box's axis-aligned bounds. */
  boundX: number
  boundY: number
  width: number
  height: number
  /** The angle in degrees, from −180 to 180; negated when the transform includes a flip. */
  rotation: number
  centerX: number
  centerY: number
}

/** Whether the node's local matrix is a plain translation. */
export function isUpright(node: NodePlacement): boolean {
  return node.rotation === 0 && !node.flipX && !node.flipY
}

export function parentOf(node: SceneNode, graph: NodeLookup): SceneNode | undefined {
  return node.parentId === null ? undefined : graph.getNode(node.parentId)
}

/** The matrix from the node's coordinates to its parent's: rotates about the center, then flips. */
export function nodeLocalMatrix(node: NodePlacement): Matrix3 {
  if (isUpright(node)) return Matrix3.translated(node.x, node.y)
  const halfWidth = node.width / 2
  const halfHeight = node.height / 2
  return Matrix3.multiply(
    Matrix3.translated(node.x + halfWidth, node.y + halfHeight),
    Matrix3.scaled(node.flipX ? -1 : 1, node.flipY ? -1 : 1),
    Matrix3.rotated(toRadians(node.rotation)),
    Matrix3.translated(-halfWidth, -halfHeight),
  )
}

/** The matrix from the node's coordinates to the page's. */
export function absoluteTransform(node: SceneNode, graph: NodeLookup): Matrix3 {
  const parent = parentOf(node, graph)
  const local = nodeLocalMatrix(node)
  return parent ? Matrix3.multiply(absoluteTransform(parent, graph), local) : local
}

/** The inverse of `nodeLocalMatrix`, applied to one point. */
export function parentToLocal(node: NodePlacement, x: number, y: number): LocalPoint {
  const dx = x - node.x
  const dy = y - node.y
  if (isUpright(node)) return { x: dx, y: dy }
  return rotatePoint(
    node.flipX ? node.width - dx : dx,
    node.flipY ? node.height - dy : dy,
    node.width / 2,
    node.height / 2,
    -toRadians(node.rotation),
  )
}

export function pageToLocal(node: SceneNode, graph: NodeLookup, point: PagePoint): LocalPoint {
  const parent = parentOf(node, graph)
  const { x, y } = parent ? pageToLocal(parent, graph, point) : point
  return parentToLocal(node, x, y)
}

export function localToPage(node: SceneNode, graph: NodeLookup, point: LocalPoint): PagePoint {
  return Matrix3.mapPoint(absoluteTransform(node, graph), point)
}

/** A displacement on the page in the node's own axes. */
export function pageDeltaToLocal(node: SceneNode, graph: NodeLookup, delta: Point): Point {
  // Node transforms don't scale, so the inverse of the linear part is its transpose.
  const [a, b, , c, d] = absoluteTransform(node, graph)
  return { x: a * delta.x + c * delta.y, y: b * delta.x + d * delta.y }
}

/** Converts a displacement on the page to the change of the node's `x` and `y` that causes it. */
export function pageDeltaToParent(node: SceneNode, graph: NodeLookup, delta: Point): Point {
  const parent = parentOf(node, graph)
  return parent ? pageDeltaToLocal(parent, graph, delta) : delta
}

/** The node's own top-left corner, which moves with rotation and flips. */
export function absolutePosition(node: SceneNode, graph: NodeLookup): PagePoint {
  return localToPage(node, graph, { x: 0, y: 0 })
}

/** Moves a box so that its center is where `map` puts it. */
function mapBoxCenter(origin: Point, size: Size, map: (center: Point) => Point): Point {
  const center = map({ x: origin.x + size.width / 2, y: origin.y + size.height / 2 })
  return { x: center.x - size.width / 2, y: center.y - size.height / 2 }
}

/** The top-left corner of the node's upright box: its center on the page minus half its size. */
export function absoluteBoxOrigin(node: SceneNode, graph: NodeLookup): PagePoint {
  let origin: Point = { x: node.x, y: node.y }
  for (let parent = parentOf(node, graph); parent; parent = parentOf(parent, graph)) {
    if (isUpright(parent)) {
      // Going through the center would add rounding errors.
      origin = { x: origin.x + parent.x, y: origin.y + parent.y }
    } else {
      const matrix = nodeLocalMatrix(parent)
      origin = mapBoxCenter(origin, node, (center) => Matrix3.mapPoint(matrix, center))
    }
  }
  return origin
}

/** The `x` and `y` under `parent` of a box on the page; the inverse of `absoluteBoxOrigin`. */
export function boxOriginInParent(
  pageBox: BoundsRect,
  parent: SceneNode,
  graph: NodeLookup,
): LocalPoint {
  const grandparent = parentOf(parent, graph)
  const origin = grandparent ? boxOriginInParent(pageBox, grandparent, graph) : pageBox
  if (isUpright(parent)) return parentToLocal(parent, origin.x, origin.y)
  return mapBoxCenter(origin, pageBox, (center) => parentToLocal(parent, center.x, center.y))
}

/** The node's rotation on the page, in degrees in [0, 360). */
export function absoluteRotation(node: SceneNode, graph: NodeLookup): number {
  const matrix = absoluteTransform(node, graph)
  return normalizeDegrees(toDegrees(Math.atan2(matrix[3], matrix[0])))
}

export function decomposeAbsoluteTransform(
  node: SceneNode,
  graph: NodeLookup,
): TransformDecomposition {
  const matrix = absoluteTransform(node, graph)
  const [a, b, x, c, d, y] = matrix
  const box = boundsToRect(transformBounds(matrix, localBox(node)))
  const center = Matrix3.mapPoint(matrix, { x: node.width / 2, y: node.height / 2 })
  const angle = toDegrees(Math.atan2(c, a))
  const mirrors = a * d - b * c < 0
  return {
    x,
    y,
    boundX: box.x,
    boundY: box.y,
    width: box.width,
    height: box.height,
    rotation: mirrors ? -angle : angle,
    centerX: center.x,
    centerY: center.y,
  }
}

export function nodeHandlePoints(
  node: SceneNode,
  graph: NodeLookup,
): Record<HandleName, PagePoint> {
  const matrix = absoluteTransform(node, graph)
  const at = (u: number, v: number) =>
    Matrix3.mapPoint(matrix, { x: u * node.width, y: v * node.height })
  return {
    nw: at(0, 0),
    n: at(0.5, 0),
    ne: at(1, 0),
    e: at(1, 0.5),
    se: at(1, 1),
    s: at(0.5, 1),
    sw: at(0, 1),
    w: at(0, 0.5),
  }
}
