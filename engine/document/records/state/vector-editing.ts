import type { NodeId } from '../node-id'
import type { FillPaint, NodeStroke } from '../paint'
import type { Point } from '../point'
import type { TangentField, VectorNetwork, VectorSegment, VectorVertex } from '../vector-network'

/** The path being drawn with the pen. Vertices are in page coordinates. */
export interface PenState {
  vertices: VectorVertex[]
  segments: VectorSegment[]
  /** The handle being dragged out of the last (or the closing) vertex. */
  dragTangent: Point | null
  oppositeDragTangent: Point | null
  /** The pointer is over the first vertex, so the next click closes the path. */
  pendingClose: boolean
  /** A closing drag at the first vertex is in progress. */
  closingToFirst: boolean
  /** The look of a path that is being continued. */
  resumedFills?: FillPaint[]
  resumedStrokes?: NodeStroke[]
}

export interface HandleInfo {
  segmentIndex: number
  tangentField: TangentField
}

/** The network of the VECTOR node being edited. Vertices are in page coordinates. */
export interface NodeEditState extends VectorNetwork {
  nodeId: NodeId
  selectedVertexIndices: Set<number>
  /** Keys made by `handleKey`. */
  selectedHandles: Set<string>
  hoveredHandleInfo: HandleInfo | null
}

export function handleKey(segmentIndex: number, tangentField: TangentField): string {
  return `${segmentIndex}:${tangentField}`
}
