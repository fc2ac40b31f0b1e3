/*
 * Turns presses and drags on the canvas into caret moves and selections in a text. A press inside
 * the edited text acts by its click count, while one outside commits the edit and may start
 * another. Page points are converted to the node's local space before they reach the text editor,
 * and a repaint follows.
 */
import { pointInNode } from '../../../document/geometry/hit-test'
import { pageToLocal } from '../../../document/geometry/node-transform'
import type { PagePoint } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { Editor } from '../../create-editor'
import type { PointerSample } from '../pointer-sample'
import { isEditable } from '../tool-context'
import { getEditedText } from './edited-text'

export interface TextSelectDrag {
  type: 'text-select'
}

export function isEditableText(editor: Editor, node: SceneNode): boolean {
  return node.type === 'TEXT' && isEditable(editor, node)
}

/** Starts editing with the word under the point selected. */
export function startTextEditingAt(editor: Editor, node: SceneNode, point: PagePoint): void {
  editor.select([node.id])
  editor.startTextEditing(node.id)
  const { x, y } = pageToLocal(node, editor.graph, point)
  editor.textEditor?.selectWordAt(x, y)
  editor.requestRender()
}

/**
 * Handles a press during a text edit. Null means that it ended the edit and is an ordinary press.
 */
export function handleTextEditClick(
  editor: Editor,
  { page, shiftKey }: PointerSample,
  clickCount: number,
): { drag: TextSelectDrag | null } | null {
  const edited = getEditedText(editor)
  if (!edited || !pointInNode(page.x, page.y, edited.node, editor.graph)) {
    // `edited` keeps the old node after the commit, so a hit on that same node can still be told
    // apart and treated as an ordinary press.
    editor.commitTextEdit()
    const hit = edited && editor.hitTestAtPoint(page.x, page.y, true)
    if (!hit || hit === edited.node || !isEditableText(editor, hit)) return null
    startTextEditingAt(editor, hit, page)
    return { drag: null }
  }
  const { node, textEditor } = edited
  const { x, y } = pageToLocal(node, editor.graph, page)
  // Shift extends the selection from its anchor instead of placing a new caret. A third click and
  // any after it select the whole text.
  if (clickCount === 1) textEditor.setCursorAt(x, y, shiftKey)
  else if (clickCount === 2) textEditor.selectWordAt(x, y)
  else textEditor.selectAll()
  editor.requestRender()
  return { drag: clickCount === 1 ? { type: 'text-select' } : null }
}

export function extendTextSelection(editor: Editor, { page }: PointerSample): void {
  const edited = getEditedText(editor)
  if (!edited) return
  const { x, y } = pageToLocal(edited.node, editor.graph, page)
  // The `true` keeps the anchor where the press put it and moves only the cursor.
  edited.textEditor.setCursorAt(x, y, true)
  editor.requestRender()
}
