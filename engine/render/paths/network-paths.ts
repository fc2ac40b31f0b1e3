/*
 * Turns a vector network, which is a graph of vertices and segments, into continuous outlines.
 * Segments may be stored in either direction, so the walking functions track the vertex they stand
 * on and reverse a segment when needed. Networks with regions are written loop by loop, and
 * networks without them are first grouped into open chains. The same walking code feeds a path
 * builder or a `PathBlobWriter`, since both are path sinks.
 */
import type { Path } from 'canvaskit-wasm'
import type { GeometryPath } from '../../document/records/geometry-path'
import type { Point } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { VectorNetwork, VectorSegment } from '../../document/records/vector-network'
import type { GraphicsLibrary } from '../library/graphics-library'
import { PathBlobWriter } from './commands-blob'
import { buildPath, type PathSink } from './path-sink'

export const STRAIGHT_TANGENT_LIMIT = 0.001

export function touchesVertex(segment: VectorSegment, vertex: number): boolean {
  return segment.start === vertex || segment.end === vertex
}

export function farVertex(segment: VectorSegment, vertex: number): number {
  return segment.start === vertex ? segment.end : segment.start
}

/** Whether every tangent component is smaller than `limit`, or exactly zero. */
function isStraight(segment: VectorSegment, limit: number): boolean {
  const { tangentStart: a, tangentEnd: b } = segment
  const largest = Math.max(Math.abs(a.x), Math.abs(a.y), Math.abs(b.x), Math.abs(b.y))
  return largest === 0 || largest < limit
}

/** The segment indices at each vertex, with the vertices in the order of their first mention. */
export function incidentSegments(segments: readonly VectorSegment[]): Map<number, number[]> {
  const incident = new Map<number, number[]>()
  segments.forEach((segment, index) => {
    // A segment that starts and ends at one vertex is listed there twice, so that vertex does not
    // count as a loose end in `chainSegments`.
    for (const vertex of [segment.start, segment.end]) {
      const indices = incident.get(vertex)
      if (indices) indices.push(index)
      else incident.set(vertex, [index])
    }
  })
  return incident
}

/** Writes the segment without a `moveTo`. Tangents below `straightLimit` make it a line. */
export function appendSegment(
  sink: PathSink,
  segment: VectorSegment,
  vertices: readonly Point[],
  forward: boolean,
  straightLimit = 0,
): void {
  const start = vertices[segment.start]
  const end = vertices[segment.end]
  // A segment that refers to a missing vertex is skipped without an error.
  if (!start || !end) return
  const [from, to] = forward ? [start, end] : [end, start]
  if (isStraight(segment, straightLimit)) {
    sink.lineTo(to.x, to.y)
    return
  }
  const { tangentStart, tangentEnd } = segment
  // Tangents are offsets from their own end point, so walking backwards swaps them. A segment from
  // (3, 0) to (2, 0) with tangents (0, 7) and (0, 5), walked backwards, has its control points at
  // (2, 5) and (3, 7).
  const [out, into] = forward ? [tangentStart, tangentEnd] : [tangentEnd, tangentStart]
  sink.cubicTo(from.x + out.x, from.y + out.y, to.x + into.x, to.y + into.y, to.x, to.y)
}

export function moveToVertex(sink: PathSink, vertices: readonly Point[], index: number): void {
  const vertex = vertices[index]
  if (vertex) sink.moveTo(vertex.x, vertex.y)
}

export function segmentsAt(
  segments: readonly VectorSegment[],
  indices: readonly number[],
): VectorSegment[] {
  // Indices without a segment are dropped, so the result can be shorter than the input.
  return indices.flatMap((index) => segments[index] ?? [])
}

function appendWalk(
  sink: PathSink,
  walk: readonly VectorSegment[],
  vertices: readonly Point[],
  startVertex: number,
): void {
  moveToVertex(sink, vertices, startVertex)
  let current = startVertex
  for (const segment of walk) {
    // The segment runs forward when it starts at the vertex reached so far. `current` must advance
    // after the segment is written, or the next direction would be judged from the wrong vertex.
    appendSegment(sink, segment, vertices, segment.start === current)
    current = farVertex(segment, current)
  }
}

export function appendLoop(
  sink: PathSink,
  loop: readonly number[],
  segments: readonly VectorSegment[],
  vertices: readonly Point[],
): void {
  const walk = segmentsAt(segments, loop)
  const [first, second] = walk
  if (!first) return
  // The walk has to leave the first segment at the end that the second one touches. For 1→0, 1→2,
  // 0→2 the second segment does not touch 0, so the walk starts there and runs 0, 1, 2, 0.
  appendWalk(
    sink,
    walk,
    vertices,
    !second || touchesVertex(second, first.end) ? first.start : first.end,
  )
  sink.close()
}

/** Walks unvisited segments from the vertex until a dead end, and adds them to `visited`. */
export function walkUnvisited(
  segments: readonly VectorSegment[],
  incident: ReadonlyMap<number, readonly number[]>,
  visited: Set<number>,
  startVertex: number,
): number[] {
  const walk: number[] = []
  let current = startVertex
  for (;;) {
    // Indices are stored in ascending order, so at a junction the unvisited segment with the
    // lowest index is taken.
    const next = incident.get(current)?.find((index) => !visited.has(index))
    if (next === undefined) return walk
    visited.add(next)
    walk.push(next)
    current = farVertex(segments[next]!, current)
  }
}

/** Groups segment indices into chains that start at loose ends, or else at the first segment. */
export function chainSegments(segments: readonly VectorSegment[]): number[][] {
  if (!segments[0]) return []
  const incident = incidentSegments(segments)
  // A vertex with one segment is a loose end. The segments 1→2, 0→1, 3→2 have loose ends 0 and 3;
  // the walk from 0 gives the chain 1, 0, 2, and the walk from 3 then finds nothing and is
  // filtered out.
  const looseEnds = [...incident].filter(([, at]) => at.length === 1).map(([vertex]) => vertex)
  const visited = new Set<number>()
  // The walks share `visited`, so no segment lands in two chains. Segments that cannot be reached
  // from these starting points stay out of the result, and `appendOpenChains` picks them up.
  return (looseEnds.length > 0 ? looseEnds : [segments[0].start])
    .map((vertex) => walkUnvisited(segments, incident, visited, vertex))
    .filter((chain) => chain.length > 0)
}

function chainStartVertex(first: VectorSegment, second: VectorSegment | undefined): number {
  // When the second segment touches the first one's start, the walk must begin at the other end to
  // reach it.
  return second && touchesVertex(second, first.start) ? first.end : first.start
}

export function appendOpenChains(
  sink: PathSink,
  segments: readonly VectorSegment[],
  vertices: readonly Point[],
): void {
  const chains = chainSegments(segments)
  for (const chain of chains) {
    const walk = segmentsAt(segments, chain)
    appendWalk(sink, walk, vertices, chainStartVertex(walk[0]!, walk[1]))
  }
  const chained = new Set(chains.flat())
  // Segments that no chain took are still drawn, as separate subpaths of one segment.
  segments.forEach((segment, index) => {
    if (!chained.has(index)) appendWalk(sink, [segment], vertices, segment.start)
  })
}

function appendLoops(sink: PathSink, network: VectorNetwork, loops: readonly number[][]): void {
  for (const loop of loops) appendLoop(sink, loop, network.segments, network.vertices)
}

/** One path per region, or one of the open chains. The caller deletes them. */
export function vectorNetworkToPaths(library: GraphicsLibrary, network: VectorNetwork): Path[] {
  if (network.regions.length === 0) {
    return [
      buildPath(library, (sink) => appendOpenChains(sink, network.segments, network.vertices)),
    ]
  }
  return network.regions.map(({ loops, windingRule }) =>
    buildPath(library, (sink) => appendLoops(sink, network, loops), windingRule),
  )
}

/** Rebuilds fill geometry after its network changed, keeping per-region fills where it can. */
export function fillGeometryFromNetwork(
  network: VectorNetwork,
  current: GeometryPath[],
): GeometryPath[] {
  // A node without stored fill geometry does not gain any here.
  if (current.length === 0) return current
  const { regions, segments, vertices } = network
  if (regions.length > 0) {
    // Old entries are matched to regions by index, which is meaningful only when the counts agree;
    // otherwise their extra fields are dropped. The new winding rule and blob come after the
    // spread so that they replace the old ones.
    return regions.map(({ loops, windingRule }, index) => ({
      ...(regions.length === current.length ? current[index] : undefined),
      windingRule,
      commandsBlob: writeBlob((sink) => appendLoops(sink, network, loops)),
    }))
  }
  const commandsBlob = writeBlob((sink) => appendOpenChains(sink, segments, vertices))
  // A single entry keeps its winding rule and other fields, and only its outline changes.
  if (current.length === 1) return [{ ...current[0]!, commandsBlob }]
  return segments.length > 0 ? [{ windingRule: 'NONZERO', commandsBlob }] : []
}

/** The changes that give the node a new network and replace the outlines stored for the old one. */
export function networkGeometry(
  node: SceneNode,
  vectorNetwork: VectorNetwork,
): Pick<SceneNode, 'vectorNetwork' | 'fillGeometry' | 'strokeGeometry'> {
  const fillGeometry = fillGeometryFromNetwork(vectorNetwork, node.fillGeometry)
  // `getStrokeGeometry` returns null for an empty array, so the outlines of the old network are no
  // longer drawn from there.
  return { vectorNetwork, fillGeometry, strokeGeometry: [] }
}

function writeBlob(write: (sink: PathSink) => void): Uint8Array {
  const writer = new PathBlobWriter()
  write(writer)
  return writer.toBlob()
}
