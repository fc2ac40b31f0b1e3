import type { PagePoint, Point } from '../records/point'
import { type HandleInfo, handleKey, type NodeEditState } from '../records/state/vector-editing'
import type { TangentField, VectorNetwork } from '../records/vector-network'
import { addPoints, isZeroVector } from './vector-math'

/** One end of a segment, with the tangent that it has there. */
export interface VectorHandle extends HandleInfo {
  vertexIndex: number
  /** The vertex at the segment's other end. */
  farVertexIndex: number
  tangent: Point
}

export interface ShownHandle extends VectorHandle {
  vertex: PagePoint
  tip: PagePoint
}

type Segments = Pick<VectorNetwork, 'segments'>

const TANGENT_FIELDS: readonly TangentField[] = ['tangentStart', 'tangentEnd']

export function getHandle(
  { segments }: Segments,
  { segmentIndex, tangentField }: HandleInfo,
): VectorHandle | undefined {
  const segment = segments[segmentIndex]
  if (!segment) return undefined
  const atStart = tangentField === 'tangentStart'
  return {
    segmentIndex,
    tangentField,
    vertexIndex: atStart ? segment.start : segment.end,
    farVertexIndex: atStart ? segment.end : segment.start,
    tangent: segment[tangentField],
  }
}

/** Every handle in segment order, each start before its end. */
function allHandles(network: Segments): VectorHandle[] {
  return network.segments.flatMap((_, segmentIndex) =>
    TANGENT_FIELDS.map((tangentField) => getHandle(network, { segmentIndex, tangentField })!),
  )
}

export function handlesAt(network: Segments, vertexIndex: number): VectorHandle[] {
  // Filtering `allHandles` would be too slow: walking a chain calls this once per vertex.
  const handles: HandleInfo[] = []
  network.segments.forEach(({ start, end }, segmentIndex) => {
    if (start === vertexIndex) handles.push({ segmentIndex, tangentField: 'tangentStart' })
    if (end === vertexIndex) handles.push({ segmentIndex, tangentField: 'tangentEnd' })
  })
  return handles.map((handle) => getHandle(network, handle)!)
}

/** Whether exactly one segment ends at the vertex. */
export function isEndpoint(network: Segments, vertexIndex: number): boolean {
  return handlesAt(network, vertexIndex).length === 1
}

/**
 * The non-zero handles of the active vertices and their neighbors. A vertex is active when it or
 * one of its handles is selected.
 */
export function shownHandles(edit: NodeEditState): ShownHandle[] {
  const handles = allHandles(edit)
  const active = new Set(edit.selectedVertexIndices)
  for (const handle of handles) {
    if (edit.selectedHandles.has(handleKey(handle))) active.add(handle.vertexIndex)
  }
  const shown = new Set(active)
  for (const { vertexIndex, farVertexIndex } of handles) {
    if (active.has(vertexIndex)) shown.add(farVertexIndex)
  }
  return handles
    .filter(({ vertexIndex, tangent }) => shown.has(vertexIndex) && !isZeroVector(tangent))
    .map((handle) => {
      const vertex = edit.vertices[handle.vertexIndex]!
      return { ...handle, vertex, tip: addPoints(vertex, handle.tangent) }
    })
}
