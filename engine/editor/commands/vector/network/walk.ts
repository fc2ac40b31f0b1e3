import {
  getHandle,
  handlesAt,
  type VectorHandle,
} from '../../../../document/geometry/vector-handles'
import type { VectorNetwork, VectorSegment } from '../../../../document/records/vector-network'
import { farVertex, segmentsAt, touchesVertex } from '../../../../render/paths/network-paths'

/** The same curve, from its other end. */
export function reverseSegment({
  start,
  end,
  tangentStart,
  tangentEnd,
}: VectorSegment): VectorSegment {
  return { start: end, end: start, tangentStart: tangentEnd, tangentEnd: tangentStart }
}

/** The other handle at a vertex where exactly two meet. */
export function oppositeHandle(
  network: VectorNetwork,
  { vertexIndex, segmentIndex, tangentField }: VectorHandle,
): VectorHandle | undefined {
  const handles = handlesAt(network, vertexIndex)
  if (handles.length !== 2) return undefined
  return handles.find((it) => it.segmentIndex !== segmentIndex || it.tangentField !== tangentField)
}

/**
 * The handles by which a chain leaves each of its vertices, from `first` until the chain ends,
 * branches or is back at its start.
 */
export function followChain(network: VectorNetwork, first: VectorHandle): VectorHandle[] {
  const chain: VectorHandle[] = []
  let leaving: VectorHandle | undefined = first
  while (leaving) {
    chain.push(leaving)
    if (leaving.farVertexIndex === first.vertexIndex) break
    const tangentField = leaving.tangentField === 'tangentStart' ? 'tangentEnd' : 'tangentStart'
    const arriving = getHandle(network, { segmentIndex: leaving.segmentIndex, tangentField })!
    leaving = oppositeHandle(network, arriving)
  }
  return chain
}

/** The vertices that a loop passes, in drawing order: one more than it has segments. */
export function loopVertices({ segments }: VectorNetwork, loop: readonly number[]): number[] {
  const walk = segmentsAt(segments, loop)
  const [first, second] = walk
  if (!first) return []
  const vertices = [!second || touchesVertex(second, first.end) ? first.start : first.end]
  for (const segment of walk) vertices.push(farVertex(segment, vertices.at(-1)!))
  return vertices
}

/** Whether the loop is one line, closed or with a gap between its ends. */
export function isConnectedLoop(network: VectorNetwork, loop: readonly number[]): boolean {
  const vertices = loopVertices(network, loop)
  const walk = segmentsAt(network.segments, loop)
  return walk.length > 0 && walk.every((segment, step) => touchesVertex(segment, vertices[step]!))
}

export function isClosedLoop(network: VectorNetwork, loop: readonly number[]): boolean {
  const vertices = loopVertices(network, loop)
  return isConnectedLoop(network, loop) && vertices[0] === vertices.at(-1)
}
