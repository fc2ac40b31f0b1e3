/*
 * Builds the outline of a node according to its type and uses it for drawing and clipping.
 * Vectors, polygons, stars and ellipses with arc data get a free outline, which is grown by
 * stroking and combining paths. Ovals and boxes are grown by changing their rectangle, with no
 * path operation. Paths live in library memory, so functions that return one hand it to the caller
 * for deletion, while the drawing and clipping functions delete what they build themselves.
 */
import type { Canvas, Paint, Path } from 'canvaskit-wasm'
import { polygonPoints } from '../../document/geometry/polygon-points'
import { toDegrees } from '../../document/geometry/rotation'
import type { SceneNode } from '../../document/records/scene-node'
import { deleteAfter, withOwned } from '../library/deletion'
import type { GraphicsLibrary } from '../library/graphics-library'
import { hasCorners, hasSmoothCorners, makeRect, makeRRect, makeRRectWithOffset } from './corners'
import { vectorNetworkToPaths } from './network-paths'
import { buildPath } from './path-sink'
import { makeSmoothCornerPath } from './smooth-corners'

/**
 * Sweeps from this angle on count as a full turn, which leaves room for rounding in the conversion
 * from radians.
 */
const FULL_SWEEP_DEGREES = 359.99

export function makePolygonPath(library: GraphicsLibrary, node: SceneNode): Path {
  // `addPolygon` takes a flat list of alternating x and y values.
  const points = polygonPoints(node).flatMap(({ x, y }) => [x, y])
  return buildPath(library, (builder) => builder.addPolygon(points, true))
}

/** The pie, ring or ring segment of an ellipse; null without `arcData`. */
function makeArcPath(library: GraphicsLibrary, node: SceneNode): Path | null {
  if (!node.arcData) return null
  const { startingAngle, endingAngle, innerRadius } = node.arcData
  const start = toDegrees(startingAngle)
  const sweep = toDegrees(endingAngle) - start
  const [rx, ry] = [node.width / 2, node.height / 2]
  const outer = makeRect(node)
  // The inner oval's left, top, right and bottom, centred in the box. For a 100 by 50 node with an
  // inner radius of 0.5 they are 25, 12.5, 75 and 37.5.
  const inner = [1 - innerRadius, 1 + innerRadius].flatMap((ratio) => [rx * ratio, ry * ratio])
  return buildPath(library, (builder) => {
    if (Math.abs(sweep) >= FULL_SWEEP_DEGREES) {
      builder.addOval(outer)
      // The inner oval runs in the opposite direction, so under the nonzero rule the two windings
      // cancel and leave a hole.
      if (innerRadius > 0) builder.addOval(inner, true)
    } else if (innerRadius > 0) {
      // The outer arc starts a new contour. The inner arc runs back from the end angle and is
      // joined by a line, and closing adds the second straight edge.
      builder.arcToOval(outer, start, sweep, true).arcToOval(inner, start + sweep, -sweep, false)
      builder.close()
    } else {
      // Starting at the centre makes the arc connect to it with a line, and closing draws the
      // other edge of the slice.
      builder.moveTo(rx, ry).arcToOval(outer, start, sweep, false)
      builder.close()
    }
  })
}

export function drawArc(
  library: GraphicsLibrary,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  const path = makeArcPath(library, node)
  if (path) deleteAfter(path, () => canvas.drawPath(path, paint))
}

/** Whether the node's shape is a free outline and not an oval or a (rounded) box. */
export function hasFreeOutline(node: SceneNode): boolean {
  return node.type === 'VECTOR' || node.type === 'POLYGON' || node.type === 'STAR'
}

/** The node's outline. The caller deletes the path. */
export function makeNodeShapePath(library: GraphicsLibrary, node: SceneNode): Path {
  return makeSpreadShapePath(library, node, 0)
}

/** The node's outline grown by `spread` (shrunk when negative) and moved by (dx, dy). */
export function makeSpreadShapePath(
  library: GraphicsLibrary,
  node: SceneNode,
  spread: number,
  dx = 0,
  dy = 0,
): Path {
  const outline = makeFreeOutline(library, node)
  if (outline)
    return deleteAfter(outline, () => spreadAndMovePath(library, outline, spread, dx, dy))
  // The library would swap the edges of an inverted rectangle and so grow it again.
  if (spread < 0 && Math.min(node.width, node.height) + 2 * spread <= 0) return new library.Path()
  // Ellipses ignore the corner fields, even when a smoothing value is set on them.
  if (node.type !== 'ELLIPSE' && hasSmoothCorners(node)) {
    return makeSmoothCornerPath(library, node, spread, dx, dy)
  }
  return buildPath(library, (builder) => {
    if (node.type === 'ELLIPSE') builder.addOval(makeRect(node, spread, dx, dy))
    else if (hasCorners(node)) builder.addRRect(makeRRectWithOffset(node, dx, dy, -spread))
    else builder.addRect(makeRect(node, spread, dx, dy))
  })
}

/** Null for an oval or a box. */
function makeFreeOutline(library: GraphicsLibrary, node: SceneNode): Path | null {
  if (node.type === 'VECTOR') return makeVectorPath(library, node)
  // Without arc data this is null, and the ellipse is then built as a plain oval.
  if (node.type === 'ELLIPSE') return makeArcPath(library, node)
  return hasFreeOutline(node) ? makePolygonPath(library, node) : null
}

function makeVectorPath(library: GraphicsLibrary, { vectorNetwork }: SceneNode): Path {
  if (!vectorNetwork) return new library.Path()
  // The regions are merged into one path, which has a single fill type, so one even-odd region
  // decides it for the whole outline.
  const isEvenOdd = vectorNetwork.regions.some(({ windingRule }) => windingRule === 'EVENODD')
  return buildPath(
    library,
    (builder) => {
      for (const path of vectorNetworkToPaths(library, vectorNetwork)) {
        deleteAfter(path, () => builder.addPath(path))
      }
    },
    isEvenOdd ? 'EVENODD' : 'NONZERO',
  )
}

/** A new path: `path` grown by `distance`, shrunk when negative, or unchanged when that fails. */
export function spreadPath(library: GraphicsLibrary, path: Path, distance: number): Path {
  // A copy and not `path` itself, because the caller deletes the result separately from the input.
  if (distance === 0) return path.copy()
  // A stroke is centred on the outline, so half of its width lies on each side: a distance of 4
  // needs a band 8 wide. Adding the band grows the shape by 4, and subtracting it shrinks the
  // shape by 4.
  const band = path.makeStroked({ width: 2 * Math.abs(distance), join: library.StrokeJoin.Round })
  const operation = distance > 0 ? library.PathOp.Union : library.PathOp.Difference
  // Both the stroking and the path operation can yield null; either way the shape falls back to
  // its original size.
  return (
    (band && deleteAfter(band, () => library.Path.MakeFromOp(path, band, operation))) ?? path.copy()
  )
}

/** A new path: `path` after `spreadPath`, moved by (dx, dy). */
export function spreadAndMovePath(
  library: GraphicsLibrary,
  path: Path,
  spread: number,
  dx: number,
  dy: number,
): Path {
  return withOwned((own) => {
    // The builder and the spread path are temporary and registered with `own`. The detached path
    // is not, so it outlives this call and belongs to the caller.
    const builder = own(new library.PathBuilder(own(spreadPath(library, path, spread))))
    return builder.offset(dx, dy).detach()
  })
}

/** Draws the node's box with its rounded or smooth corners. */
export function drawNodeBox(
  library: GraphicsLibrary,
  canvas: Canvas,
  node: SceneNode,
  paint: Paint,
): void {
  // The cases match those in `clipNodeBox`; change them together, or content clipped to a box
  // would no longer line up with the drawn box.
  if (!hasCorners(node)) canvas.drawRect4f(0, 0, node.width, node.height, paint)
  else if (!hasSmoothCorners(node)) canvas.drawRRect(makeRRect(node), paint)
  else deleteAfter(makeSmoothCornerPath(library, node), (path) => canvas.drawPath(path, paint))
}

/** Clips to the node's box with its rounded or smooth corners. */
export function clipNodeBox(library: GraphicsLibrary, canvas: Canvas, node: SceneNode): void {
  const { Intersect } = library.ClipOp
  if (!hasCorners(node)) canvas.clipRect(makeRect(node), Intersect, true)
  else if (!hasSmoothCorners(node)) canvas.clipRRect(makeRRect(node), Intersect, true)
  else
    deleteAfter(makeSmoothCornerPath(library, node), (path) =>
      canvas.clipPath(path, Intersect, true),
    )
}

export function clipNodeShape(library: GraphicsLibrary, canvas: Canvas, node: SceneNode): void {
  if (node.type === 'ELLIPSE' || hasFreeOutline(node)) {
    deleteAfter(makeNodeShapePath(library, node), (path) =>
      canvas.clipPath(path, library.ClipOp.Intersect, true),
    )
  } else {
    clipNodeBox(library, canvas, node)
  }
}

export function drawPaths(canvas: Canvas, paths: readonly Path[] | null, paint: Paint): void {
  // The paths are not deleted here, since they may belong to a cache.
  for (const path of paths ?? []) canvas.drawPath(path, paint)
}
