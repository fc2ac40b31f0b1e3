/*
 * Finds the vertex or handle of the edited vector that lies near a point. The radii are screen
 * pixels divided by the zoom, so a target stays equally easy to hit at every zoom. Hovering and
 * pressNodeEdit share hitTestHandle and thus agree on the handle.
 */
import { type ShownHandle, shownHandles } from '../../../document/geometry/vector-handles'
import { distanceBetween } from '../../../document/geometry/vector-math'
import type { PagePoint } from '../../../document/records/point'
import {
  isSameHandle,
  NODE_EDIT_HIT_RADIUS,
  type NodeEditState,
} from '../../../document/records/state/vector-editing'
import type { Editor } from '../../create-editor'

/**
 * Turns undefined, as on an editor without node editing, into null.
 */
export function getNodeEditState({ state }: Editor): NodeEditState | null {
  return state.nodeEditState ?? null
}

/** The indices of the vertices within reach of the point, in order. */
export function verticesNear(edit: NodeEditState, point: PagePoint, zoom: number): number[] {
  const radius = NODE_EDIT_HIT_RADIUS.vertex / zoom
  return edit.vertices.flatMap((vertex, index) =>
    distanceBetween(vertex, point) <= radius ? index : [],
  )
}

export function hitTestHandle(
  edit: NodeEditState,
  point: PagePoint,
  zoom: number,
): ShownHandle | null {
  const radius = NODE_EDIT_HIT_RADIUS.handle / zoom
  // The first shown handle within reach wins, even if a later one is nearer.
  return shownHandles(edit).find(({ tip }) => distanceBetween(tip, point) <= radius) ?? null
}

export function updateHandleHover(editor: Editor, point: PagePoint): void {
  const edit = getNodeEditState(editor)
  if (!edit) return
  const hit = hitTestHandle(edit, point, editor.state.zoom)
  if (isSameHandle(hit, edit.hoveredHandleInfo)) return
  // Stores what identifies the handle but not its tip, which would go stale as the handle moves.
  edit.hoveredHandleInfo = hit && { segmentIndex: hit.segmentIndex, tangentField: hit.tangentField }
  editor.requestRepaint()
}
