/*
 * Decides what a press does while a vector's nodes are being edited: pressNodeEdit serves the
 * select tool and pressNodeEditWithPen the pen. With the select tool, a press first updates the
 * selection, then pushes history and last creates the drag record. That order matters, because a
 * vertex drag takes its vertices from the selection and the undo entry must precede the changes.
 */
import { isEndpoint, type VectorHandle } from '../../../document/geometry/vector-handles'
import { handleKey, type NodeEditState } from '../../../document/records/state/vector-editing'
import type { Editor } from '../../create-editor'
import { type NodeEditingEditor, offersNodeEditing } from '../../with-node-editing'
import type { PointerSample } from '../pointer-sample'
import { beginBend, beginHandleDrag, beginVertexDrag, type NodeEditDrag } from './node-edit-drags'
import { getNodeEditState, hitTestHandle, verticesNear } from './node-edit-hits'

/** Grabs a handle or a vertex of the edited vector. A press on neither ends the edit. */
export function pressNodeEdit(editor: Editor, pointer: PointerSample): NodeEditDrag | null {
  const edit = getNodeEditState(editor)
  if (!edit || !offersNodeEditing(editor)) return null
  const { zoom } = editor.state
  const handle = hitTestHandle(edit, pointer.page, zoom)
  // Handles come before vertices, so a short handle whose tip lies within its vertex's reach can
  // still be grabbed.
  if (handle) return pressHandle(editor, edit, handle, pointer)
  const [vertexIndex] = verticesNear(edit, pointer.page, zoom)
  if (vertexIndex !== undefined) return pressVertex(editor, edit, vertexIndex, pointer)
  editor.exitNodeEditMode(true)
  return null
}

function pressHandle(
  editor: NodeEditingEditor,
  edit: NodeEditState,
  handle: VectorHandle,
  { shiftKey }: PointerSample,
): NodeEditDrag {
  // Without Shift both sets are emptied, so the toggle below always adds the handle. With Shift it
  // can also remove it.
  if (!shiftKey) {
    edit.selectedVertexIndices.clear()
    edit.selectedHandles.clear()
  }
  const key = handleKey(handle)
  // `delete` returns false if the key wasn't there, which makes this a toggle.
  if (!edit.selectedHandles.delete(key)) edit.selectedHandles.add(key)
  editor.nodeEditPushHistory()
  return beginHandleDrag(handle)
}

function pressVertex(
  editor: NodeEditingEditor,
  edit: NodeEditState,
  index: number,
  { page, shiftKey, metaOrCtrlKey }: PointerSample,
): NodeEditDrag {
  if (!shiftKey) edit.selectedHandles.clear()
  // Meta or Ctrl takes precedence over Shift, since a bend concerns a single vertex.
  if (metaOrCtrlKey) editor.nodeEditSelectVertex(index, false)
  // A press on a selected vertex keeps the selection, so that several can be dragged.
  else if (shiftKey || !edit.selectedVertexIndices.has(index))
    editor.nodeEditSelectVertex(index, shiftKey)
  editor.nodeEditPushHistory()
  return metaOrCtrlKey ? beginBend(edit, index) : beginVertexDrag(edit, index, page)
}

/** Adds a vertex on the path, removes one with Alt, or continues the path from an endpoint. */
export function pressNodeEditWithPen(editor: Editor, { page, altKey }: PointerSample): void {
  const edit = getNodeEditState(editor)
  if (!edit || !offersNodeEditing(editor)) return
  // Takes the lowest index within reach, not the nearest vertex.
  const [index] = verticesNear(edit, page, editor.state.zoom)
  if (index === undefined) {
    editor.nodeEditAddVertex(page.x, page.y)
  } else if (altKey) {
    editor.nodeEditRemoveVertex(index)
  } else if (isEndpoint(edit, index)) {
    // The edit ends before the pen resumes; `edit` still holds the node's id. Without Alt, a press
    // on an inner vertex does nothing.
    editor.exitNodeEditMode(true)
    editor.penResumeFromEndpoint(edit.nodeId, index)
  }
}
