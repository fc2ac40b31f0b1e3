import { getHandle } from '../../../document/geometry/vector-handles'
import {
  addPoints,
  distanceBetween,
  subtractPoints,
  vectorLength,
} from '../../../document/geometry/vector-math'
import type { PagePoint, Point } from '../../../document/records/point'
import { activePenVertex, type PenState } from '../../../document/records/state/vector-editing'
import type { PenTangentOptions } from '../../commands/shapes/pen'
import type { Editor } from '../../create-editor'
import type { PointerSample } from '../pointer-sample'
import { pressNodeEditWithPen } from './node-edit-press'

/** "continuous" keeps the handles in line; "independent" moves only the dragged one. */
type ModifierMode = 'default' | 'continuous' | 'independent'

/** Pulls handles out of the vertex that the press placed, or out of the first one when closing. */
export interface PenDrag {
  type: 'pen-drag'
  /** Tangents are measured from here. It moves with the vertex. */
  start: PagePoint
  modifierMode: ModifierMode
  /** The opposite handle as it was when a modifier key went down. */
  frozenOppositeTangent: Point | null
  /** The offset from the pointer to the vertex while Space is held to move the vertex. */
  spaceOffset: Point | null
}

// These distances are in screen pixels.
const CLOSING_DISTANCE = 8
const TANGENT_DEAD_ZONE = 2

function wouldClose({ vertices }: PenState, point: PagePoint, zoom: number): boolean {
  return vertices.length > 2 && distanceBetween(vertices[0]!, point) * zoom < CLOSING_DISTANCE
}

/** Moves the rubber band. Returns whether a path is being drawn. */
export function updatePenHover(editor: Editor, point: PagePoint): boolean {
  const { state } = editor
  const pen = state.penState
  if (state.activeTool !== 'PEN' || !pen) return false
  state.penCursorX = point.x
  state.penCursorY = point.y
  // `penSetClosingToFirst` re-records the whole scene, so it is called only on a change.
  if (wouldClose(pen, point, state.zoom) !== pen.closingToFirst)
    editor.penSetClosingToFirst(!pen.closingToFirst)
  editor.requestRepaint()
  return true
}

export function pressWithPenTool(editor: Editor, pointer: PointerSample): PenDrag | null {
  const { state } = editor
  state.penCursorX = null
  state.penCursorY = null
  if (state.nodeEditState) {
    pressNodeEditWithPen(editor, pointer)
    return null
  }
  const closes = state.penState !== null && wouldClose(state.penState, pointer.page, state.zoom)
  editor.penSetPendingClose(closes)
  if (closes) editor.penSetClosingToFirst(true)
  else editor.penAddVertex(pointer.page.x, pointer.page.y)
  const { x, y } = activePenVertex(state.penState!)
  return {
    type: 'pen-drag',
    start: { x, y },
    modifierMode: 'default',
    frozenOppositeTangent: null,
    spaceOffset: null,
  }
}

export function updatePenDrag(editor: Editor, drag: PenDrag, pointer: PointerSample): void {
  const pen = editor.state.penState
  if (!pen) return
  if (pointer.spaceKey) {
    drag.spaceOffset ??= subtractPoints(drag.start, pointer.page)
    drag.start = addPoints(pointer.page, drag.spaceOffset)
    editor.penSetKnotPosition(drag.start.x, drag.start.y)
    return
  }
  drag.spaceOffset = null
  const tangent = subtractPoints(pointer.page, drag.start)
  if (vectorLength(tangent) * editor.state.zoom <= TANGENT_DEAD_ZONE) return
  switchMode(drag, pen, modifierModeOf(pointer))
  editor.penSetDragTangent(tangent.x, tangent.y, tangentOptions(drag, pen))
}

export function finishPenDrag(editor: Editor): void {
  if (editor.state.penState?.pendingClose) editor.penCommit(true)
}

function modifierModeOf({ metaOrCtrlKey, altKey }: PointerSample): ModifierMode {
  if (metaOrCtrlKey) return 'continuous'
  return altKey ? 'independent' : 'default'
}

/** While a close is pending, the first segment's tangent at the first vertex. */
function closingTangent(pen: PenState): Point | undefined {
  const tangentField = pen.segments[0]?.start === 0 ? 'tangentStart' : 'tangentEnd'
  const handle = getHandle(pen, { segmentIndex: 0, tangentField })
  return pen.pendingClose && handle?.vertexIndex === 0 ? handle.tangent : undefined
}

function switchMode(drag: PenDrag, pen: PenState, mode: ModifierMode): void {
  if (mode === drag.modifierMode) return
  drag.modifierMode = mode
  const opposite = closingTangent(pen) ?? pen.segments.at(-1)?.tangentEnd
  if (mode === 'default') drag.frozenOppositeTangent = null
  else if (opposite) drag.frozenOppositeTangent ??= { ...opposite }
}

function tangentOptions(drag: PenDrag, pen: PenState): PenTangentOptions {
  const { modifierMode, frozenOppositeTangent } = drag
  if (modifierMode === 'default')
    return pen.pendingClose ? { keepOpposite: true, oppositeTangent: closingTangent(pen) } : {}
  return {
    keepOpposite: true,
    constrainToOpposite: modifierMode === 'continuous',
    oppositeTangent: frozenOppositeTangent,
  }
}
