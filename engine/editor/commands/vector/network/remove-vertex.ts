import { handlesAt, type VectorHandle } from '../../../../document/geometry/vector-handles'
import type { VectorNetwork } from '../../../../document/records/vector-network'
import { isClosedLoop, isConnectedLoop, reverseSegment } from './walk'

/**
 * Removes the vertex. If exactly two segments meet there, they are joined; otherwise its segments
 * are removed.
 */
export function removeVertex(network: VectorNetwork, vertexIndex: number): void {
  const handles = handlesAt(network, vertexIndex)
  const [first, second] = handles
  if (first && second && handles.length === 2 && first.segmentIndex !== second.segmentIndex)
    joinSegments(network, first, second)
  else removeSegments(network, new Set(handles.map((handle) => handle.segmentIndex)))
  removeUnusedVertex(network, vertexIndex)
}

/** The kept segment keeps its direction and reaches to the far end of the dropped one. */
function joinSegments(network: VectorNetwork, kept: VectorHandle, dropped: VectorHandle): void {
  const { segments, regions } = network
  const segment = segments[kept.segmentIndex]!
  const other = segments[dropped.segmentIndex]!
  const { end, tangentEnd } =
    dropped.tangentField === 'tangentStart' ? other : reverseSegment(other)
  segments[kept.segmentIndex] =
    kept.tangentField === 'tangentEnd'
      ? { ...segment, end, tangentEnd }
      : { ...segment, start: end, tangentStart: tangentEnd }
  for (const region of regions)
    region.loops = region.loops.map((loop) => loop.filter((it) => it !== dropped.segmentIndex))
  removeSegments(network, new Set([dropped.segmentIndex]))
}

/** Removes the segments and renumbers the loops. Broken loops and empty regions are dropped. */
function removeSegments(network: VectorNetwork, removed: ReadonlySet<number>): void {
  const remaining = [...network.segments.keys()].filter((index) => !removed.has(index))
  const newIndices = new Map(remaining.map((oldIndex, newIndex) => [oldIndex, newIndex]))
  const before = { ...network }
  network.segments = network.segments.filter((_, index) => !removed.has(index))
  for (const region of network.regions) {
    region.loops = region.loops.flatMap((oldLoop) => {
      const loop = oldLoop.flatMap((index) => newIndices.get(index) ?? [])
      const isIntact = loop.length > 0 && loop.length === oldLoop.length
      // An imported loop may have been open from the start. Such a loop need only stay connected.
      const isWhole = isClosedLoop(before, oldLoop) ? isClosedLoop : isConnectedLoop
      return isIntact || isWhole(network, loop) ? [loop] : []
    })
  }
  network.regions = network.regions.filter(({ loops }) => loops.length > 0)
}

/** Removes a vertex that no segment refers to, and renumbers those after it. */
export function removeUnusedVertex(network: VectorNetwork, vertexIndex: number): void {
  network.vertices.splice(vertexIndex, 1)
  for (const segment of network.segments) {
    if (segment.start > vertexIndex) segment.start--
    if (segment.end > vertexIndex) segment.end--
  }
}
