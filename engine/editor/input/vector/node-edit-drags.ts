/*
 * Carries a press on a vertex or handle of the edited vector through to its release. A begin
 * function captures the geometry at the press in a drag record, updateNodeEditDrag applies each
 * pointer position to the live edit state, and finishNodeEditDrag handles what depends on the
 * release. Vertex and handle positions are computed from the pointer and the captured geometry,
 * not added up move by move. A bend also gathers its mode, samples and target in its record, so
 * that record changes during the drag.
 */
import { handlesAt, isEndpoint, type VectorHandle } from '../../../document/geometry/vector-handles'
import {
  addPoints,
  directionOf,
  distanceBetween,
  dot,
  isZeroVector,
  negate,
  projectOnHandleAxis,
  subtractPoints,
  vectorLength,
} from '../../../document/geometry/vector-math'
import type { PagePoint, Point } from '../../../document/records/point'
import type { HandleInfo, NodeEditState } from '../../../document/records/state/vector-editing'
import type { Editor } from '../../create-editor'
import { type NodeEditingEditor, offersNodeEditing } from '../../with-node-editing'
import type { PointerSample } from '../pointer-sample'
import { getNodeEditState, verticesNear } from './node-edit-hits'

interface VertexDrag {
  type: 'edit-node'
  start: PagePoint
  /**
   * Positions at the press, keyed by vertex index. The keys also fix which vertices move, whatever
   * happens to the selection later.
   */
  origPositions: ReadonlyMap<number, PagePoint>
}

interface HandleDrag extends HandleInfo {
  type: 'edit-handle'
  vertexIndex: number
  /**
   * The tangent at the press, which gives Shift a fixed axis.
   */
  initialTangent: Point
}

/** Pulls new handles out of a vertex. Its first moves decide which segment follows the pointer. */
interface BendDrag {
  type: 'bend-handle'
  vertexIndex: number
  /** The vertex's position. */
  start: PagePoint
  /** Null until the pointer has left the dead zone. */
  lockedMode: 'symmetric' | 'independent' | null
  /** The pointer's positions, relative to the vertex. */
  dragSamples: Point[]
  /**
   * Chosen once, from the first samples, and then kept, so the bend can't jump to another segment
   * when the pointer turns.
   */
  target: HandleInfo | null
}

export type NodeEditDrag = VertexDrag | HandleDrag | BendDrag

/** The dead zone's radius in screen pixels. */
const BEND_DEAD_ZONE = 2
/**
 * Until this many moves have been sampled outside the dead zone, no handle changes.
 */
const BEND_SAMPLE_COUNT = 3

/**
 * Returns a fresh point, because moveVertices writes into the vertex objects themselves. The index
 * must exist.
 */
function positionOf(edit: NodeEditState, index: number): PagePoint {
  const { x, y } = edit.vertices[index]!
  return { x, y }
}

/** Drags the pressed vertex and the selected ones. */
export function beginVertexDrag(
  edit: NodeEditState,
  pressed: number,
  start: PagePoint,
): VertexDrag {
  const indices = [...edit.selectedVertexIndices, pressed]
  // The map drops the duplicate when the pressed vertex is also selected: indices 2, 5 and 2 give
  // two entries.
  const origPositions = new Map(indices.map((index) => [index, positionOf(edit, index)]))
  return { type: 'edit-node', start, origPositions }
}

export function beginHandleDrag(handle: VectorHandle): HandleDrag {
  const { segmentIndex, tangentField, vertexIndex, tangent } = handle
  return {
    type: 'edit-handle',
    segmentIndex,
    tangentField,
    vertexIndex,
    initialTangent: { ...tangent },
  }
}

export function beginBend(edit: NodeEditState, vertexIndex: number): BendDrag {
  const start = positionOf(edit, vertexIndex)
  return {
    type: 'bend-handle',
    vertexIndex,
    start,
    lockedMode: null,
    dragSamples: [],
    target: null,
  }
}

export function updateNodeEditDrag(
  editor: Editor,
  drag: NodeEditDrag,
  pointer: PointerSample,
): void {
  // The host can end the edit, or remove a vertex, during a drag.
  const edit = getNodeEditState(editor)
  // The second check also narrows the type, so that the helpers can call the nodeEdit methods.
  if (!edit || !offersNodeEditing(editor)) return
  if (drag.type === 'edit-node') moveVertices(editor, edit, drag, pointer)
  else if (drag.type === 'edit-handle') moveHandle(editor, edit, drag, pointer)
  else bend(editor, edit, drag, pointer)
}

export function finishNodeEditDrag(editor: Editor, drag: NodeEditDrag): void {
  const edit = getNodeEditState(editor)
  if (!edit || !offersNodeEditing(editor)) return
  // A bend without a locked mode never left the dead zone, so it counts as a click and zeroes the
  // vertex's handles.
  if (drag.type === 'edit-node') joinDroppedEndpoint(editor, edit, drag)
  else if (drag.type === 'bend-handle' && !drag.lockedMode)
    editor.nodeEditZeroVertexHandles(drag.vertexIndex)
}

function moveVertices(
  editor: Editor,
  edit: NodeEditState,
  { start, origPositions }: VertexDrag,
  { page }: PointerSample,
): void {
  // Measured from the press. With a travel of (10, 20), vertices from (0, 0) and (100, 0) go to
  // (10, 20) and (110, 20).
  const travel = subtractPoints(page, start)
  for (const [index, position] of origPositions) {
    const vertex = edit.vertices[index]
    // Writing into the existing vertex keeps its other fields, such as handleMirroring. An index
    // without a vertex is skipped.
    if (vertex) Object.assign(vertex, addPoints(position, travel))
  }
  editor.requestRepaint()
}

function joinDroppedEndpoint(
  editor: NodeEditingEditor,
  edit: NodeEditState,
  { origPositions }: VertexDrag,
): void {
  const [only, ...others] = origPositions
  // Joining needs one dragged vertex; a group that is dropped near an endpoint stays as it is.
  if (!only || others.length > 0) return
  const [moved, origin] = only
  const vertex = edit.vertices[moved]
  // A distance of 0 means a click, which must not join endpoints that already lie close together.
  if (!vertex || distanceBetween(vertex, origin) === 0 || !isEndpoint(edit, moved)) return
  // The dropped vertex is at distance 0 from itself, so it has to be excluded.
  const other = verticesNear(edit, vertex, editor.state.zoom).find(
    (index) => index !== moved && isEndpoint(edit, index),
  )
  if (other !== undefined) editor.nodeEditConnectEndpoints(moved, other)
}

function moveHandle(
  editor: NodeEditingEditor,
  edit: NodeEditState,
  { segmentIndex, tangentField, vertexIndex, initialTangent }: HandleDrag,
  { page, altKey, metaOrCtrlKey, shiftKey }: PointerSample,
): void {
  const vertex = edit.vertices[vertexIndex]
  if (!vertex) return
  // Tangents are relative to their vertex, not to the page.
  const toPointer = subtractPoints(page, vertex)
  // Shift holds the axis only at a vertex that mirrors its handles; a missing mirroring value
  // counts as NONE.
  const keepsDirection = shiftKey && (vertex.handleMirroring ?? 'NONE') !== 'NONE'
  const tangent = keepsDirection
    ? projectOnHandleAxis(toPointer, negate(initialTangent))
    : toPointer
  editor.nodeEditSetHandle(segmentIndex, tangentField, tangent, {
    breakMirroring: altKey,
    continuous: metaOrCtrlKey,
    lockDirection: shiftKey,
  })
}

function bend(
  editor: NodeEditingEditor,
  edit: NodeEditState,
  drag: BendDrag,
  { page, altKey }: PointerSample,
): void {
  const { vertexIndex, dragSamples } = drag
  const travel = subtractPoints(page, drag.start)
  // Checked on every move, so a pointer that returns to the zone leaves the handles as they last
  // were. At zoom 2, one page unit is enough to leave it.
  if (vectorLength(travel) * editor.state.zoom < BEND_DEAD_ZONE) return
  // The first move outside the zone decides; pressing or releasing Alt afterwards changes nothing.
  drag.lockedMode ??= altKey ? 'independent' : 'symmetric'
  if (dragSamples.length < BEND_SAMPLE_COUNT) dragSamples.push(travel)
  if (dragSamples.length === BEND_SAMPLE_COUNT) drag.target ??= chooseBendTarget(edit, drag)
  if (!drag.target) return
  const { segmentIndex, tangentField } = drag.target
  const independent = drag.lockedMode === 'independent'
  editor.nodeEditBendHandle(
    vertexIndex,
    travel.x,
    travel.y,
    independent,
    segmentIndex,
    tangentField,
  )
}

/** The handle whose segment leaves the vertex most nearly in the direction of the drag. */
function chooseBendTarget(edit: NodeEditState, drag: BendDrag): HandleInfo | null {
  // Summing the samples evens out a shaky start: (-3, 1), (-6, 1) and (-9, 1) give (-18, 3), which
  // points almost straight left. Samples that cancel out give no direction and so no target.
  const dragDirection = directionOf(drag.dragSamples.reduce(addPoints))
  if (!dragDirection) return null
  const alignmentOf = ({ tangent, farVertexIndex }: VectorHandle) => {
    const toFarVertex = subtractPoints(positionOf(edit, farVertexIndex), drag.start)
    // A zero tangent has no direction, so a straight segment is judged by the line to its far
    // vertex.
    const direction = directionOf(isZeroVector(tangent) ? toFarVertex : tangent)
    return direction ? dot(direction, dragDirection) : 0
  }
  const handles = handlesAt(edit, drag.vertexIndex)
  // The sort is stable, so the earlier handle wins a tie. A vertex without handles gives null.
  return handles.toSorted((a, b) => alignmentOf(b) - alignmentOf(a))[0] ?? null
}
