/*
 * Turns a click on an already selected text into text editing with the caret at the clicked
 * character. `beginTextClick` records the press, and `finishTextClick` checks the release against
 * that record before it starts editing. Both find the text under the pointer with the same lookup,
 * which yields nothing while editing is locked or another tool is active.
 */
import { pageToLocal } from '../../../engine/document/geometry/node-transform'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { PagePoint, ScreenPoint } from '../../../engine/document/records/point'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { editingLocked } from '../gates'
import type { Island } from '../island'

/**
 * In screen units, inclusive: a release 3 across and 2 down is about 3.6 away and still a click,
 * while 3 and 3 is about 4.2 and a drag.
 */
const MAX_CLICK_DISTANCE = 4

/** A press on a text that was already selected. */
export interface PendingTextClick {
  nodeId: NodeId
  pagePoint: PagePoint
  screenPoint: ScreenPoint
}

/** Call for a primary press, before the engine's input sees it and changes the selection. */
export function beginTextClick(island: Island, screenPoint: ScreenPoint): PendingTextClick | null {
  const { editor } = island
  const text = textAt(island, screenPoint)
  const { editingTextId, selectedIds } = editor.state
  // `editingTextId` was read before this commit, so the press that ends one edit still returns
  // null below and cannot begin another.
  if (editingTextId && text && text.id !== editingTextId) editor.commitTextEdit()
  if (editingTextId || !text || text.locked || !selectedIds.has(text.id)) return null
  return {
    nodeId: text.id,
    pagePoint: editor.screenToCanvas(screenPoint.x, screenPoint.y),
    screenPoint,
  }
}

/** Starts editing at the pressed character, unless the press turned into a drag. */
export function finishTextClick(
  island: Island,
  click: PendingTextClick,
  screenPoint: ScreenPoint,
): void {
  const { editor } = island
  const distance = Math.hypot(
    screenPoint.x - click.screenPoint.x,
    screenPoint.y - click.screenPoint.y,
  )
  const text = distance <= MAX_CLICK_DISTANCE ? textAt(island, screenPoint) : null
  // The lookup is repeated because the text may have been moved, covered or locked since the
  // press.
  if (text?.id !== click.nodeId || text.locked) return
  editor.startTextEditing(text.id)
  // The caret goes to where the press was, not the release, converted to the text's own
  // coordinates.
  const { x, y } = pageToLocal(text, editor.graph, click.pagePoint)
  editor.textEditor?.setCursorAt(x, y, false)
  editor.requestRender()
}

function textAt(island: Island, screenPoint: ScreenPoint): SceneNode | null {
  const { editor } = island
  if (editingLocked(island) || editor.state.activeTool !== 'SELECT') return null
  const { x, y } = editor.screenToCanvas(screenPoint.x, screenPoint.y)
  const hit = editor.graph.hitTestDeep(x, y, editor.state.currentPageId)
  return hit?.type === 'TEXT' ? hit : null
}
