import { pointInNode } from '../../document/geometry/hit-test'
import type { PagePoint } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import type { CanvasDrag } from './drags/canvas-drag'
import { beginShapeDraw, beginTextDraw } from './drags/draw'
import { beginDuplicateMove, beginMove } from './drags/move'
import { beginPan } from './drags/pan'
import { beginResize } from './drags/resize'
import { tryStartRotation } from './drags/rotate'
import { hitTestSharedOutline } from './handles/hit-test-handles'
import { MouseButton, type PointerSample } from './pointer-sample'
import { handleTextEditClick } from './text/text-pointer'
import { hitTestLabelOrNode, isProtected, type ToolContext } from './tool-context'
import { pressNodeEdit } from './vector/node-edit-press'
import { pressWithPenTool } from './vector/pen-tool'

/** Acts on a press with the active tool and returns the drag that it starts, if any. */
export function dispatchToolPress(
  context: ToolContext,
  pointer: PointerSample,
  clickCount: number,
): CanvasDrag | null {
  const { editor } = context
  const tool = editor.state.activeTool
  if (pointer.button === MouseButton.middle || tool === 'HAND') return beginPan(editor, pointer)
  if (tool === 'SELECT') return pressWithSelectTool(context, pointer, clickCount)
  if (tool === 'PEN') return pressWithPenTool(editor, pointer)
  if (tool === 'TEXT') return beginTextDraw(editor, pointer.page)
  return beginShapeDraw(editor, pointer.page)
}

function pressWithSelectTool(
  context: ToolContext,
  pointer: PointerSample,
  clickCount: number,
): CanvasDrag | null {
  const { editor } = context
  const { state } = editor
  if (state.nodeEditState) return pressNodeEdit(editor, pointer)
  const textPress = state.editingTextId && handleTextEditClick(editor, pointer, clickCount)
  if (textPress) return textPress.drag

  const handleDrag = tryStartRotation(editor, pointer.page) ?? beginResize(editor, pointer.page)
  if (handleDrag) return handleDrag

  // The outline looks as if it could be dragged, so a press beside the layers keeps the selection.
  const hit = hitTestLabelOrNode(context, pointer.page)
  if ((!hit || isProtected(editor, hit)) && hitTestSharedOutline(editor, pointer.page)) return null

  const target = findPressTarget(context, pointer.page)
  if (!target) {
    if (state.enteredContainerId) return null
    editor.clearSelection()
    return { type: 'marquee', start: pointer.page }
  }
  // A press on a selected node keeps the selection, so that several nodes can be dragged.
  if (pointer.shiftKey || !state.selectedIds.has(target.id))
    editor.select([target.id], pointer.shiftKey)
  return pointer.altKey ? beginDuplicateMove(editor, pointer) : beginMove(editor, pointer)
}

/** The node under the press. A press outside the entered container leaves it. */
function findPressTarget(context: ToolContext, point: PagePoint): SceneNode | null {
  const { editor, labels } = context
  const { graph, state } = editor
  const { x, y } = point
  const titledFrame = labels?.hitTestFrameTitle(x, y)
  // A protected frame's title isn't drawn.
  if (titledFrame && !isProtected(editor, titledFrame)) return titledFrame
  const hit = hitTestLabelOrNode(context, point)
  const container = state.enteredContainerId && graph.getNode(state.enteredContainerId)
  if (hit || !container) return hit

  if (pointInNode(x, y, container, graph)) {
    editor.clearSelection()
    return null
  }
  editor.exitContainer()
  const outerHit = editor.hitTestAtPoint(x, y)
  if (!outerHit) editor.exitContainer()
  return outerHit
}
