import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import { negate, projectOnHandleAxis, zeroVector } from '../../../document/geometry/vector-math'
import { opaqueBlack } from '../../../document/records/color'
import { copyPaints, copyStrokes, type NodeStroke } from '../../../document/records/paint'
import type { Point } from '../../../document/records/point'
import {
  activePenVertex,
  closingSegment,
  isClosing,
  type PenState,
} from '../../../document/records/state/vector-editing'
import {
  transformVectorNetwork,
  type VectorNetwork,
} from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { select } from '../navigation/selection'
import { createShape } from './create-shape'
import { copyPenState, recordPenStep } from './pen-history'

export interface PenTangentOptions {
  /** The vertex's opposite handle; by default it is the current one. */
  oppositeTangent?: Point | null
  /** Keeps the dragged handle in line with the opposite one. */
  constrainToOpposite?: boolean
  /** Leaves the opposite handle alone instead of mirroring it; the default while closing. */
  keepOpposite?: boolean
}

const DEFAULT_PEN_STROKE: NodeStroke = {
  color: opaqueBlack,
  weight: 2,
  opacity: 1,
  visible: true,
  align: 'CENTER',
}

/** Writes the tangent into the existing segment at the active vertex. */
function setClosingTangent(pen: PenState, tangent: Point): void {
  const closing = isClosing(pen)
  const segment = pen.segments.at(closing ? 0 : -1)
  if (!segment) return
  if (closing && segment.start === 0) segment.tangentStart = { ...tangent }
  else if (!closing || segment.end === 0) segment.tangentEnd = { ...tangent }
}

export function penAddVertex(context: EditorCommandContext, x: number, y: number): void {
  const pen = context.state.penState
  const before = pen && copyPenState(pen)
  if (pen) {
    const end = pen.vertices.length
    pen.vertices.push({ x, y })
    pen.segments.push({
      start: end - 1,
      end,
      tangentStart: pen.dragTangent ?? zeroVector(),
      tangentEnd: zeroVector(),
    })
    pen.dragTangent = null
    pen.oppositeDragTangent = null
    pen.closingTangentStart = null
    pen.pendingClose = false
  } else {
    context.state.penState = {
      vertices: [{ x, y }],
      segments: [],
      dragTangent: null,
      oppositeDragTangent: null,
      pendingClose: false,
      closingToFirst: false,
    }
  }
  recordPenStep(context, before)
  context.requestRender()
}

/** Drags a handle out of the active vertex; (x, y) is relative to that vertex. */
export function penSetDragTangent(
  context: EditorCommandContext,
  x: number,
  y: number,
  options: PenTangentOptions = {},
): void {
  const pen = context.state.penState
  if (!pen) return
  const { oppositeTangent, constrainToOpposite = false, keepOpposite = isClosing(pen) } = options
  const mirrored = negate({ x, y })
  const opposite =
    oppositeTangent ?? pen.oppositeDragTangent ?? pen.segments.at(-1)?.tangentEnd ?? mirrored
  pen.dragTangent = constrainToOpposite ? projectOnHandleAxis({ x, y }, opposite) : { x, y }
  pen.oppositeDragTangent = keepOpposite ? { ...opposite } : mirrored
  setClosingTangent(pen, pen.oppositeDragTangent)
  const keptMirroring = constrainToOpposite ? 'ANGLE' : 'NONE'
  activePenVertex(pen).handleMirroring = keepOpposite ? keptMirroring : 'ANGLE_AND_LENGTH'
  context.requestRender()
}

export function penSetClosingToFirst(context: EditorCommandContext, closingToFirst: boolean): void {
  const pen = context.state.penState
  if (!pen) return
  pen.closingToFirst = closingToFirst
  context.requestRender()
}

export function penSetPendingClose(context: EditorCommandContext, pendingClose: boolean): void {
  const pen = context.state.penState
  if (!pen) return
  const wasClosing = isClosing(pen)
  pen.pendingClose = pendingClose
  if (isClosing(pen) !== wasClosing) {
    // While closing, the drag tangents belong to the first vertex, so the last vertex's tangent is
    // saved in `closingTangentStart`.
    const setAside = pen.closingTangentStart ?? null
    pen.closingTangentStart = wasClosing ? null : pen.dragTangent
    pen.dragTangent = setAside
    pen.oppositeDragTangent = null
  }
  context.requestRepaint()
}

/** Moves the active vertex to a page point. */
export function penSetKnotPosition(context: EditorCommandContext, x: number, y: number): void {
  const pen = context.state.penState
  if (!pen) return
  Object.assign(activePenVertex(pen), { x, y })
  context.requestRender()
}

export function penNetwork(pen: PenState, close: boolean): VectorNetwork {
  const { vertices } = pen
  const segments = [...pen.segments]
  if (close && isClosing(pen)) segments.push(closingSegment(pen))
  return {
    vertices,
    segments,
    regions: close ? [{ windingRule: 'NONZERO', loops: [[...segments.keys()]] }] : [],
  }
}

function clearPen({ state, undo }: EditorCommandContext): void {
  // The path's node has an undo entry of its own.
  undo.discardTemporary()
  state.penState = null
  state.penCursorX = null
  state.penCursorY = null
}

/**
 * Turns the path into a selected VECTOR node. A path of one vertex is dropped and the tool stays.
 */
export function penCommit(context: EditorCommandContext, close: boolean): void {
  const pen = context.state.penState
  if (!pen || pen.vertices.length < 2) {
    clearPen(context)
    context.requestRepaint()
    return
  }
  const network = penNetwork(pen, close)
  const { x, y, width, height } = vectorNetworkBounds(network)
  const id = createShape(context, 'VECTOR', x, y, width, height)
  context.graph.updateNode(id, {
    vectorNetwork: transformVectorNetwork([1, 0, -x, 0, 1, -y], network),
    name: 'Vector',
    fills: copyPaints(pen.resumedFills ?? []),
    strokes: copyStrokes(pen.resumedStrokes ?? [DEFAULT_PEN_STROKE]),
  })
  select(context, [id])
  penCancel(context)
}

/** Drops the path and returns to the select tool. */
export function penCancel(context: EditorCommandContext): void {
  clearPen(context)
  context.setActiveTool('SELECT')
  context.requestRender()
}
