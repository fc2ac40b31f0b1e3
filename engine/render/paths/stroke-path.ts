import type { Path } from 'canvaskit-wasm'
import type { VectorNetwork, VectorSegment } from '../../document/records/vector-network'
import type { GraphicsLibrary } from '../library/graphics-library'
import {
  appendSegment,
  farVertex,
  incidentSegments,
  moveToVertex,
  STRAIGHT_TANGENT_LIMIT,
  segmentsAt,
  touchesVertex,
} from './network-paths'
import { buildPath, type PathSink } from './path-sink'

/** The line that a stroke follows: the regions' loops and the branches. The caller deletes it. */
export function vectorStrokePath(library: GraphicsLibrary, network: VectorNetwork): Path {
  const chains = [...network.regions.flatMap(({ loops }) => loops), ...branchChains(network)]
  return buildPath(library, (sink) => {
    for (const chain of chains) appendChain(sink, network, chain)
  })
}

/** Writes the segments in order, and closes the line only when it ends where it began. */
export function appendChain(
  sink: PathSink,
  { segments, vertices }: VectorNetwork,
  chain: readonly number[],
): void {
  const walk = segmentsAt(segments, chain)
  const [first, second] = walk
  if (!first) return
  const startsReversed =
    second && touchesVertex(second, first.start) && !touchesVertex(second, first.end)
  const start = startsReversed ? first.end : first.start

  moveToVertex(sink, vertices, start)
  let current = start
  let isConnected = true
  for (const segment of walk) {
    if (!touchesVertex(segment, current)) {
      isConnected = false
      current = segment.start
      moveToVertex(sink, vertices, current)
    }
    appendSegment(sink, segment, vertices, segment.start === current, STRAIGHT_TANGENT_LIMIT)
    current = farVertex(segment, current)
  }
  if (isConnected && current === start) sink.close()
}

/** The segments that belong to no region, grouped into chains of segment indices. */
export function branchChains({ segments, regions }: VectorNetwork): number[][] {
  const visited = new Set(regions.flatMap(({ loops }) => loops.flat()))
  if (visited.size === segments.length) return []
  const incident = incidentSegments(segments)

  function grow(from: number, startVertex: number): number[] {
    const chain: number[] = []
    let [index, vertex] = [from, startVertex]
    for (;;) {
      const next = continuation(segments, incident.get(vertex)!, index, vertex)
      if (next === undefined || visited.has(next)) return chain
      visited.add(next)
      chain.push(next)
      index = next
      vertex = farVertex(segments[next]!, vertex)
    }
  }

  return segments.flatMap(({ start, end }, index) => {
    if (visited.has(index)) return []
    visited.add(index)
    const after = grow(index, end)
    return [[...grow(index, start).reverse(), index, ...after]]
  })
}

/**
 * The segment that continues the one at `index` through the vertex. At a junction only segment
 * `index + 1` qualifies, so that an arrow's shaft doesn't join with one side of its head.
 */
function continuation(
  segments: readonly VectorSegment[],
  incident: readonly number[],
  index: number,
  vertex: number,
): number | undefined {
  if (incident.length === 2) return incident.find((other) => other !== index)
  const isNext = segments[index]!.end === vertex && segments[index + 1]?.start === vertex
  return isNext ? index + 1 : undefined
}
