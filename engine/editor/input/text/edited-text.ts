import type { SceneNode } from '../../../document/records/scene-node'
import type { StyleRun } from '../../../document/records/text-style'
import { normalizeLineBreaks } from '../../../document/text/line-breaks'
import { deleteFromStyleRuns, insertIntoStyleRuns } from '../../../document/text/style-runs'
import type { TextRange } from '../../../render/text/editing/text-boundaries'
import type { TextEditor, TextEditState } from '../../../render/text/editing/text-editor'
import { withReleasedTextBox } from '../../commands/nodes/text-auto-resize'
import type { Editor } from '../../create-editor'

/** The text being edited on the canvas. */
export interface EditedText {
  editor: Editor
  node: SceneNode
  textEditor: TextEditor
  state: TextEditState
}

export function getEditedText(editor: Editor): EditedText | null {
  const { textEditor } = editor
  const { editingTextId } = editor.state
  const node = editingTextId && editor.graph.getNode(editingTextId)
  const state = textEditor?.state
  return node && textEditor && state ? { editor, node, textEditor, state } : null
}

/** Replaces the selection, or inserts at the caret. */
export function insertText(edited: EditedText, inserted: string): void {
  const text = normalizeLineBreaks(inserted)
  const { node, textEditor, state } = edited
  const runs = replaceInRuns(
    node.styleRuns,
    textEditor.getSelectionRange() ?? [state.cursor, state.cursor],
    text.length,
  )
  textEditor.insert(text, node)
  applyText(edited, runs)
}

/** Deletes the selection, or else the grapheme after (`forward`) or before the caret. */
export function deleteText(edited: EditedText, forward: boolean): void {
  const { node, textEditor } = edited
  const [start, end] = textEditor.getDeletionRange(forward)
  if (start === end) return
  if (forward) textEditor.delete(node)
  else textEditor.backspace(node)
  applyText(edited, deleteFromStyleRuns(node.styleRuns, start, end - start))
}

export function replaceInRuns(
  runs: readonly StyleRun[],
  [start, end]: TextRange,
  insertedLength: number,
): StyleRun[] {
  const remaining = end > start ? deleteFromStyleRuns(runs, start, end - start) : runs
  return insertIntoStyleRuns(remaining, start, insertedLength)
}

/** Writes the working text into the node. `commitTextEdit` records the whole edit for undo. */
export function applyText(
  { editor, node, textEditor, state }: EditedText,
  styleRuns: StyleRun[],
): void {
  editor.graph.updateNode(node.id, withReleasedTextBox(node, { text: state.text, styleRuns }))
  textEditor.rebuildParagraph(node)
  editor.fitEditedText()
  editor.requestRender()
}
