/*
 * Finds the place on a vector network nearest to a given point and cuts the segment there.
 * Segments are cubic Bézier curves whose tangents are offsets from their end vertices, so both
 * steps first turn them into absolute control points. The search returns a segment index and a
 * curve parameter, and the split takes that pair; it is valid only while the segment list stays as
 * it was. The split changes the network in place: region loops first, then the vertex, then the
 * two halves.
 */
import {
  addPoints,
  distanceBetween,
  isZeroVector,
  scaleVector,
  subtractPoints,
  zeroVector,
} from '../../../../document/geometry/vector-math'
import { clamp } from '../../../../document/records/clamp'
import type { Point } from '../../../../document/records/point'
import type { VectorNetwork, VectorSegment } from '../../../../document/records/vector-network'
import { loopVertices } from './walk'

interface PointOnSegment {
  segmentIndex: number
  /** The curve parameter, from 0 at the start to 1 at the end. */
  t: number
}

type ControlPoints = readonly [Point, Point, Point, Point]

const SAMPLE_COUNT = 32
const REFINE_STEPS = 50

/**
 * With both tangents zero the inner control points coincide with the ends, which draws a straight
 * line.
 */
function controlPoints({ vertices }: VectorNetwork, segment: VectorSegment): ControlPoints {
  const from = vertices[segment.start]!
  const to = vertices[segment.end]!
  return [from, addPoints(from, segment.tangentStart), addPoints(to, segment.tangentEnd), to]
}

/** De Casteljau's construction: the point at `t` and the control points on either side of it. */
function subdivide([p0, p1, p2, p3]: ControlPoints, t: number) {
  const lerp = (a: Point, b: Point) => addPoints(a, scaleVector(subtractPoints(b, a), t))
  const middle = lerp(p1, p2)
  const before = lerp(lerp(p0, p1), middle)
  const after = lerp(middle, lerp(p2, p3))
  return { before, point: lerp(before, after), after }
}

/**
 * Expects a single minimum between the bounds. Each step keeps two thirds of the interval, so 50
 * steps shrink a width of 1/16 to about 1e-10.
 */
function ternarySearch(cost: (t: number) => number, from: number, to: number): number {
  let [low, high] = [from, to]
  for (let step = 0; step < REFINE_STEPS; step++) {
    const third = (high - low) / 3
    if (cost(low + third) < cost(high - third)) high -= third
    else low += third
  }
  return (low + high) / 2
}

/** Finds every local minimum, since a curve can pass a point more than once. */
function localMinima(cost: (t: number) => number): number[] {
  // Clamping lets the first and last sample ask for a neighbor outside the curve and still search
  // within 0 to 1.
  const tOf = (sample: number) => clamp(sample / SAMPLE_COUNT, 0, 1)
  const costs = Array.from({ length: SAMPLE_COUNT + 1 }, (_, sample) => cost(tOf(sample)))
  // The comparison is strict on the left only, so a run of equal samples starts one search: costs
  // 5, 3, 3, 4 match at the first 3.
  return costs.flatMap((value, sample) =>
    value < (costs[sample - 1] ?? Infinity) && value <= (costs[sample + 1] ?? Infinity)
      ? ternarySearch(cost, tOf(sample - 1), tOf(sample + 1))
      : [],
  )
}

export function nearestPointOnNetwork(
  network: VectorNetwork,
  target: Point,
  maxDistance: number,
): PointOnSegment | null {
  let nearest: PointOnSegment | null = null
  // A point at exactly the maximum distance counts. On a tie the later candidate wins, such as the
  // later of two segments that share the nearest vertex.
  let nearestDistance = maxDistance
  network.segments.forEach((segment, segmentIndex) => {
    const curve = controlPoints(network, segment)
    const distanceAt = (t: number) => distanceBetween(subdivide(curve, t).point, target)
    for (const t of localMinima(distanceAt)) {
      if (distanceAt(t) > nearestDistance) continue
      nearest = { segmentIndex, t }
      nearestDistance = distanceAt(t)
    }
  })
  return nearest
}

/** Adds a last vertex without changing the curve. The second half becomes the last segment. */
export function splitSegment(network: VectorNetwork, { segmentIndex, t }: PointOnSegment): void {
  const { vertices, segments } = network
  const segment = segments[segmentIndex]!
  const { start, end, tangentStart, tangentEnd } = segment
  const { before, point, after } = subdivide(controlPoints(network, segment), t)
  // A straight segment gets zero tangents at the cut. The subdivided control points differ from
  // the cut point even on a line and would give it handles.
  const isStraight = isZeroVector(tangentStart) && isZeroVector(tangentEnd)
  const tangentTo = (control: Point) => (isStraight ? zeroVector() : subtractPoints(control, point))

  // The second half is pushed last, so its index is the present length of the list.
  insertIntoLoops(network, segmentIndex, segments.length)
  const middle = vertices.length
  // On a curve both new handles lie on one line through the point, but their lengths differ unless
  // the halves match, hence ANGLE.
  vertices.push({ ...point, handleMirroring: isStraight ? 'NONE' : 'ANGLE' })
  // The outer tangents shrink with their half: at t = 0.25 a start tangent of (40, 0) becomes (10,
  // 0), and the end tangent keeps three quarters.
  segments[segmentIndex] = {
    start,
    end: middle,
    tangentStart: scaleVector(tangentStart, t),
    tangentEnd: tangentTo(before),
  }
  segments.push({
    start: middle,
    end,
    tangentStart: tangentTo(after),
    tangentEnd: scaleVector(tangentEnd, 1 - t),
  })
}

/** Call before the split: a loop's direction is read from the whole segment. */
function insertIntoLoops(network: VectorNetwork, firstHalf: number, secondHalf: number): void {
  const { start } = network.segments[firstHalf]!
  for (const region of network.regions) {
    region.loops = region.loops.map((loop) => {
      const passed = loopVertices(network, loop)
      return loop.flatMap((index, step) => {
        if (index !== firstHalf) return index
        // Splitting segment 1 of loop [0, 1, 2, 3] gives [0, 1, 4, 2, 3] if the loop runs along it
        // and [0, 4, 1, 2, 3] if it runs against it.
        return passed[step] === start ? [firstHalf, secondHalf] : [secondHalf, firstHalf]
      })
    })
  }
}
