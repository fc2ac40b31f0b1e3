import { vectorNetworkBounds } from '../../../document/geometry/path-bounds'
import { opaqueBlack } from '../../../document/records/color'
import { copyPaints, copyStrokes, type NodeStroke } from '../../../document/records/paint'
import type { Point } from '../../../document/records/point'
import type { PenState } from '../../../document/records/state/vector-editing'
import {
  transformVectorNetwork,
  type VectorNetwork,
  type VectorVertex,
} from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { select } from '../navigation/selection'
import { createShape } from './create-shape'

export interface PenTangentOptions {
  /** The handle on the other side; by default the current one. */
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
const MIN_HANDLE_LENGTH = 1e-6

const noTangent = (): Point => ({ x: 0, y: 0 })

function isClosing(pen: PenState): boolean {
  return pen.pendingClose && pen.vertices.length > 2
}

/** The vertex whose handles are being dragged. */
function activeVertex(pen: PenState): VectorVertex {
  return pen.vertices.at(isClosing(pen) ? 0 : -1)!
}

/** The part of the tangent that points away from the opposite handle. */
export function projectOnHandleAxis(tangent: Point, opposite: Point): Point {
  const oppositeLength = Math.hypot(opposite.x, opposite.y)
  if (oppositeLength <= MIN_HANDLE_LENGTH) return tangent
  const axis = { x: -opposite.x / oppositeLength, y: -opposite.y / oppositeLength }
  const length = Math.max(0, tangent.x * axis.x + tangent.y * axis.y)
  return { x: axis.x * length, y: axis.y * length }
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
  if (pen) {
    const end = pen.vertices.length
    pen.vertices.push({ x, y })
    pen.segments.push({
      start: end - 1,
      end,
      tangentStart: pen.dragTangent ?? noTangent(),
      tangentEnd: noTangent(),
    })
    pen.dragTangent = null
    pen.oppositeDragTangent = null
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
  const mirrored = { x: -x, y: -y }
  const opposite =
    oppositeTangent ?? pen.oppositeDragTangent ?? pen.segments.at(-1)?.tangentEnd ?? mirrored
  pen.dragTangent = constrainToOpposite ? projectOnHandleAxis({ x, y }, opposite) : { x, y }
  pen.oppositeDragTangent = keepOpposite ? { ...opposite } : mirrored
  setClosingTangent(pen, pen.oppositeDragTangent)
  const keptMirroring = constrainToOpposite ? 'ANGLE' : 'NONE'
  activeVertex(pen).handleMirroring = keepOpposite ? keptMirroring : 'ANGLE_AND_LENGTH'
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
  pen.pendingClose = pendingClose
  context.requestRepaint()
}

/** Moves the active vertex to a page point. */
export function penSetKnotPosition(context: EditorCommandContext, x: number, y: number): void {
  const pen = context.state.penState
  if (!pen) return
  Object.assign(activeVertex(pen), { x, y })
  context.requestRender()
}

function penNetwork(pen: PenState, close: boolean): VectorNetwork {
  const { vertices } = pen
  const segments = [...pen.segments]
  if (close && isClosing(pen)) {
    segments.push({
      start: vertices.length - 1,
      end: 0,
      tangentStart: noTangent(),
      tangentEnd: pen.dragTangent ?? noTangent(),
    })
  }
  return {
    vertices,
    segments,
    regions: close ? [{ windingRule: 'NONZERO', loops: [[...segments.keys()]] }] : [],
  }
}

function clearPen({ state }: EditorCommandContext): void {
  state.penState = null
  state.penCursorX = null
  state.penCursorY = null
}

/** Turns the path into a selected VECTOR node. A path of one vertex is dropped and the tool stays. */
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
