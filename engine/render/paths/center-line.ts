/*
 * Finds the line that dashes should follow for a vector network. The network is first walked as a
 * single closed outline and tested for being a long, thin band; then its two end caps split it
 * into sides, whose paired vertices give midpoints. Midpoints that lie on a common circle become
 * one arc, others an open polyline. When any step before that finds no band, the network's own
 * stroke path is used.
 */
import type { Path, PathBuilder } from 'canvaskit-wasm'
import { toDegrees } from '../../document/geometry/rotation'
import { distanceBetween } from '../../document/geometry/vector-math'
import type { Point } from '../../document/records/point'
import type { VectorNetwork } from '../../document/records/vector-network'
import type { GraphicsLibrary } from '../library/graphics-library'
import { farVertex, incidentSegments, walkUnvisited } from './network-paths'
import { buildPath } from './path-sink'
import { vectorStrokePath } from './stroke-path'

const MIN_BAND_VERTICES = 6
const SHARP_TURN_RADIANS = Math.PI / 3
const COLLINEAR_LIMIT = 1e-6
/**
 * The allowed distance from the circle is the larger of 0.5 and 1% of the radius, so the ratio
 * takes over above a radius of 50.
 */
const FIT_TOLERANCE = 0.5
const FIT_TOLERANCE_RATIO = 0.01

/**
 * The path that dashes follow. An imported stroke often arrives as the closed outline of a band;
 * then it is the band's center line, otherwise the network itself. The caller deletes the path.
 */
export function makeDashedCenterLine(library: GraphicsLibrary, network: VectorNetwork): Path {
  const outline = closedOutline(network)
  const points = outline && isBand(outline) ? centerPoints(outline) : null
  // The regions are left out: an edge that two of them share would be dashed twice, out of step.
  if (!points) return vectorStrokePath(library, { ...network, regions: [] })
  return buildPath(library, (builder) => {
    const circle = fitCircle(points)
    if (circle) appendArc(builder, circle, points)
    else
      builder.addPolygon(
        points.flatMap(({ x, y }) => [x, y]),
        false,
      )
  })
}

/** The vertices in walk order, when the network is one cycle through all of them. */
function closedOutline({ vertices, segments }: VectorNetwork): Point[] | null {
  // A single cycle has as many segments as vertices, and an even count lets each vertex pair with
  // one across the band.
  const count = vertices.length
  if (count < MIN_BAND_VERTICES || count % 2 !== 0 || segments.length !== count) return null
  const incident = incidentSegments(segments)
  if (vertices.some((_, index) => incident.get(index)?.length !== 2)) return null
  const outline: Point[] = []
  let current = 0
  for (const index of walkUnvisited(segments, incident, new Set(), current)) {
    outline.push(vertices[current]!)
    current = farVertex(segments[index]!, current)
  }
  // Separate cycles pass the checks above too, but the walk from vertex 0 covers just one of them
  // and comes out short.
  return outline.length === count ? outline : null
}

const direction = (from: Point, to: Point) => Math.atan2(to.y - from.y, to.x - from.x)
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Whether the outline is long, thin and of roughly even width. */
function isBand(outline: readonly Point[]): boolean {
  // Pairs the first half with the second, walked backwards: of 12 vertices, 0 faces 11 and 5 faces
  // 6.
  const side = outline.slice(0, outline.length / 2)
  const widths = side.map((point, index) => distanceBetween(point, outline.at(-1 - index)!))
  const length = sum(side.slice(1).map((point, index) => distanceBetween(side[index]!, point)))
  const mean = sum(widths) / widths.length
  const deviation = Math.sqrt(sum(widths.map((width) => (width - mean) ** 2)) / widths.length)
  return length > 0 && mean <= length / 2 && deviation <= mean / 2
}

/** Midpoints between the two sides. An end cap is a pair of consecutive sharp vertices. */
function centerPoints(outline: readonly Point[]): Point[] | null {
  const count = outline.length
  const isSharp = outline.map((point, index) => {
    const turn =
      direction(point, outline[(index + 1) % count]!) - direction(outline.at(index - 1)!, point)
    // Folds the turn into 0 to 180 degrees, so a difference of 350 degrees counts as a turn of 10.
    return Math.acos(Math.cos(turn)) > SHARP_TURN_RADIANS
  })
  // Each cap is recorded by the first of its two vertices; a single sharp bend within a side is
  // not a cap.
  const caps = [...outline.keys()].filter((index) => isSharp[index] && isSharp[(index + 1) % count])
  const [first, second] = caps
  // Compared with undefined because a cap may start at index 0.
  if (first === undefined || second === undefined || caps.length > 2) return null
  // With caps at 5 and 11 of 12 vertices, one side is 6 to 11 and the other 0 to 5. Reversing the
  // latter makes 6 face 5 and 11 face 0.
  const side = outline.slice(first + 1, second + 1)
  const opposite = [...outline.slice(second + 1), ...outline.slice(0, first + 1)].reverse()
  // Sides of unequal length are paired only as far as the shorter one reaches.
  const points = side.slice(0, opposite.length).map(({ x, y }, index) => {
    const across = opposite[index]!
    return { x: (x + across.x) / 2, y: (y + across.y) / 2 }
  })
  return points.length >= 2 ? points : null
}

interface Circle extends Point {
  radius: number
}

/**
 * With only two points the middle equals the last, which makes the circle fit fail and leaves a
 * straight line.
 */
function firstMiddleLast(points: readonly Point[]): [Point, Point, Point] {
  return [points[0]!, points[Math.floor(points.length / 2)]!, points.at(-1)!]
}

/**
 * The circle through the first, middle and last point, or null if these are nearly in line or some
 * other point strays from it.
 */
function fitCircle(points: readonly Point[]): Circle | null {
  const [a, b, c] = firstMiddleLast(points)
  // Coordinates relative to the first point, which reduces the circle's equations to two unknowns.
  const [bx, by, cx, cy] = [b.x - a.x, b.y - a.y, c.x - a.x, c.y - a.y]
  const determinant = 2 * (bx * cy - by * cx)
  if (Math.abs(determinant) < COLLINEAR_LIMIT) return null
  const [bSquared, cSquared] = [bx * bx + by * by, cx * cx + cy * cy]
  const center = {
    x: a.x + (cy * bSquared - by * cSquared) / determinant,
    y: a.y + (bx * cSquared - cx * bSquared) / determinant,
  }
  const radius = distanceBetween(center, a)
  const tolerance = Math.max(FIT_TOLERANCE, FIT_TOLERANCE_RATIO * radius)
  const fits = points.every(
    (point) => Math.abs(distanceBetween(center, point) - radius) <= tolerance,
  )
  return fits ? { ...center, radius } : null
}

function appendArc(builder: PathBuilder, circle: Circle, points: readonly Point[]): void {
  const [first, middle, last] = firstMiddleLast(points)
  const degreesAt = (point: Point) => toDegrees(direction(circle, point))
  const start = degreesAt(first)
  // Adding 360 keeps the remainder from being negative.
  const sweepTo = (point: Point) => (degreesAt(point) - start + 360) % 360
  // The middle point decides the direction. For points at 0, -54 and -90 degrees the sweeps are
  // 306 and 270; the middle would come after the last, so the arc runs backwards by 270 - 360 =
  // -90.
  const sweep = sweepTo(middle) <= sweepTo(last) ? sweepTo(last) : sweepTo(last) - 360
  const { x, y, radius } = circle
  builder.addArc([x - radius, y - radius, x + radius, y + radius], start, sweep)
}
