import {
  clearNodeEditSelection,
  NODE_EDIT_HIT_RADIUS,
} from '../../../document/records/state/vector-editing'
import type { EditorCommandContext } from '../../command-context'
import { connectEndpoints } from './network/endpoints'
import { removeVertex } from './network/remove-vertex'
import { nearestPointOnNetwork, splitSegment } from './network/split-segment'
import { nodeEditPushHistory } from './node-edit-history'

/** Selects the vertex alone, or with `additive` toggles it. */
export function nodeEditSelectVertex(
  context: EditorCommandContext,
  index: number,
  additive: boolean,
): void {
  const edit = context.state.nodeEditState
  if (!edit?.vertices[index]) return
  const selected = new Set(additive ? edit.selectedVertexIndices : [])
  if (!selected.delete(index)) selected.add(index)
  edit.selectedVertexIndices = selected
  context.requestRepaint()
}

/** Adds a vertex where the path is nearest to the page point, if it is within reach. */
export function nodeEditAddVertex(context: EditorCommandContext, x: number, y: number): void {
  const { nodeEditState: edit, zoom } = context.state
  const nearest = edit && nearestPointOnNetwork(edit, { x, y }, NODE_EDIT_HIT_RADIUS.vertex / zoom)
  if (!edit || !nearest) return
  nodeEditPushHistory(context)
  splitSegment(edit, nearest)
  // The split segment's end handle now belongs to another segment.
  edit.selectedHandles = new Set()
  edit.hoveredHandleInfo = null
  context.requestRepaint()
}

export function nodeEditRemoveVertex(context: EditorCommandContext, index: number): void {
  const edit = context.state.nodeEditState
  if (!edit?.vertices[index]) return
  nodeEditPushHistory(context)
  removeVertex(edit, index)
  clearNodeEditSelection(edit)
  context.requestRepaint()
}

/** Merges endpoint `a` into `b`. It shares the undo step of the drag that brought them together. */
export function nodeEditConnectEndpoints(
  context: EditorCommandContext,
  a: number,
  b: number,
): void {
  const edit = context.state.nodeEditState
  if (!edit || !connectEndpoints(edit, a, b)) return
  clearNodeEditSelection(edit)
  context.requestRepaint()
}
