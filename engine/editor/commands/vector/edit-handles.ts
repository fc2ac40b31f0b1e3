/*
 * Moves the tangent handles of the network in `nodeEditState`, changing it in place and requesting
 * a repaint. Setting one handle may also move the opposite one, as the vertex's `handleMirroring`
 * tells. Bending stores a mirroring mode first and then goes through the same setter, while
 * zeroing writes the tangents directly. Nothing here records an undo step, and without a node edit
 * in progress the commands do nothing.
 */
import { getHandle, handlesAt } from '../../../document/geometry/vector-handles'
import {
  directionOf,
  negate,
  projectOnHandleAxis,
  scaleVector,
  vectorLength,
  zeroVector,
} from '../../../document/geometry/vector-math'
import type { Point } from '../../../document/records/point'
import type { HandleInfo } from '../../../document/records/state/vector-editing'
import type {
  HandleMirroring,
  TangentField,
  VectorNetwork,
} from '../../../document/records/vector-network'
import type { EditorCommandContext } from '../../command-context'
import { oppositeHandle } from './network/walk'

interface SetHandleOptions {
  /** Makes the vertex's two handles independent. */
  breakMirroring?: boolean
  /** Keeps the handle in line with the opposite one. */
  continuous?: boolean
  /** The opposite handle keeps its direction. */
  lockDirection?: boolean
}

/**
 * Stores a new point, so the segment never shares the caller's object.
 */
function setTangent(network: VectorNetwork, handle: HandleInfo, { x, y }: Point): void {
  network.segments[handle.segmentIndex]![handle.tangentField] = { x, y }
}

/** Where the opposite handle goes when its counterpart becomes `tangent`. */
function followingTangent(
  opposite: Point,
  tangent: Point,
  mirroring: HandleMirroring | undefined,
  lockDirection: boolean,
): Point {
  // The opposite handle takes the new length. A tangent of (3, 4) gives (-3, -4), or with a locked
  // direction and an opposite of (0, -2) it gives (0, -5). An opposite without a direction has
  // nothing to lock and is mirrored.
  if (mirroring === 'ANGLE_AND_LENGTH') {
    const locked = lockDirection && directionOf(opposite)
    return locked ? scaleVector(locked, vectorLength(tangent)) : negate(tangent)
  }
  // The opposite handle turns but keeps its length: a tangent of (3, 4) turns (-10, 0) into (-6,
  // -8). It stays as it is when the direction is locked, the new tangent is zero or the mirroring
  // is another mode.
  const direction = mirroring === 'ANGLE' && !lockDirection && directionOf(negate(tangent))
  return direction ? scaleVector(direction, vectorLength(opposite)) : opposite
}

/** Sets a tangent. If two segments meet there, the opposite handle follows `handleMirroring`. */
export function nodeEditSetHandle(
  context: EditorCommandContext,
  segmentIndex: number,
  tangentField: TangentField,
  tangent: Point,
  { breakMirroring, continuous, lockDirection = false }: SetHandleOptions = {},
): void {
  const edit = context.state.nodeEditState
  const handle = edit && getHandle(edit, { segmentIndex, tangentField })
  if (!edit || !handle) return
  const vertex = edit.vertices[handle.vertexIndex]!
  const opposite = oppositeHandle(edit, handle)
  // Set before `followingTangent` reads it, so the opposite handle already stays put in this call.
  if (breakMirroring) vertex.handleMirroring = 'NONE'
  if (opposite && continuous) {
    // Here the opposite handle stays and the moved one is projected onto its axis. Storing 'ANGLE'
    // keeps the two in line on later moves, and it overrides a 'NONE' set just above.
    vertex.handleMirroring = 'ANGLE'
    setTangent(edit, handle, projectOnHandleAxis(tangent, opposite.tangent))
  } else {
    setTangent(edit, handle, tangent)
    if (opposite) {
      const following = followingTangent(
        opposite.tangent,
        tangent,
        vertex.handleMirroring,
        lockDirection,
      )
      setTangent(edit, opposite, following)
    }
  }
  context.requestRepaint()
}

/** Pulls one of the vertex's handles to (dx, dy), and unless `independent` mirrors the other. */
export function nodeEditBendHandle(
  context: EditorCommandContext,
  vertexIndex: number,
  dx: number,
  dy: number,
  independent: boolean,
  segmentIndex: number,
  tangentField: TangentField,
): void {
  const edit = context.state.nodeEditState
  // The handle must sit at the given vertex. A missing handle gives undefined, which equals no
  // index, so it ends here too.
  if (!edit || getHandle(edit, { segmentIndex, tangentField })?.vertexIndex !== vertexIndex) return
  // Must precede the call below, which reads the mode to decide whether the opposite handle
  // becomes (-dx, -dy) or stays.
  edit.vertices[vertexIndex]!.handleMirroring = independent ? 'NONE' : 'ANGLE_AND_LENGTH'
  nodeEditSetHandle(context, segmentIndex, tangentField, { x: dx, y: dy })
}

/** Makes the vertex a sharp corner. */
export function nodeEditZeroVertexHandles(context: EditorCommandContext, index: number): void {
  const edit = context.state.nodeEditState
  const vertex = edit?.vertices[index]
  if (!edit || !vertex) return
  for (const handle of handlesAt(edit, index)) setTangent(edit, handle, zeroVector())
  // Without this, pulling one handle out again could move the opposite one as well.
  vertex.handleMirroring = 'NONE'
  context.requestRepaint()
}
