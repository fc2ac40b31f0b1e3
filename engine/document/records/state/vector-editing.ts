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
  /** The first vertex is pressed, so the release closes the path. */
  pendingClose: boolean
  /** The pointer is over the first vertex, so a press would start closing. */
  closingToFirst: boolean
  /** The handle dragged out of the last vertex, saved here while a close is pending. */
  closingTangentStart?: Point | null
  /** The node whose path is being continued, and that path before the pen resumed it. */
  resumedFrom?: { nodeId: NodeId; network: VectorNetwork }
  /** The look of a path that is being continued. */
  resumedFills?: FillPaint[]
  resumedStrokes?: NodeStroke[]
}

export function isClosing(pen: PenState): boolean {
  return pen.pendingClose && pen.vertices.length > 2
}

/** The vertex whose handles are being dragged. */
export function activePenVertex(pen: PenState): VectorVertex {
  return pen.vertices.at(isClosing(pen) ? 0 : -1)!
}

/** The segment from the last vertex back to the first, while a close is pending. */
export function closingSegment(pen: PenState): VectorSegment {
  return {
    start: pen.vertices.length - 1,
    end: 0,
    tangentStart: pen.closingTangentStart ?? { x: 0, y: 0 },
    tangentEnd: pen.dragTangent ?? { x: 0, y: 0 },
  }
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

/** How near the pointer must be, in screen pixels. Segments use the vertex radius. */
export const NODE_EDIT_HIT_RADIUS = { vertex: 8, handle: 6 } as const

export function clearNodeEditSelection(edit: NodeEditState): void {
  edit.selectedVertexIndices = new Set()
  edit.selectedHandles = new Set()
  edit.hoveredHandleInfo = null
}

export function handleKey({ segmentIndex, tangentField }: HandleInfo): string {
  return `${segmentIndex}:${tangentField}`
}

export function isSameHandle(a: HandleInfo | null, b: HandleInfo | null): boolean {
  return a?.segmentIndex === b?.segmentIndex && a?.tangentField === b?.tangentField
}
