import type { SceneNode } from '../../../document/records/scene-node'
import type { StyleRun } from '../../../document/records/text-style'
import { normalizeLineBreaks } from '../../../document/text/line-breaks'
import { replaceInStyleRuns } from '../../../document/text/replace-in-style-runs'
import { withSameSide } from '../../../document/text/text-alignment'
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
  const range = textEditor.getSelectionRange() ?? [state.cursor, state.cursor]
  const runs = replaceStyles(edited, range, text.length)
  textEditor.insert(text, node)
  applyText(edited, runs)
}

/** Deletes the selection, or else the grapheme after (`forward`) or before the caret. */
export function deleteText(edited: EditedText, forward: boolean): void {
  const { node, textEditor } = edited
  const range = textEditor.getDeletionRange(forward)
  if (range[0] === range[1]) return
  const runs = replaceStyles(edited, range, 0)
  if (forward) textEditor.delete(node)
  else textEditor.backspace(node)
  applyText(edited, runs)
}

/** Returns the style runs for the text once the range is replaced by `count` characters. */
export function replaceStyles(
  { node: { styleRuns }, state }: EditedText,
  [start, end]: TextRange,
  count: number,
): StyleRun[] {
  const { replacement } = state
  const edited = replaceInStyleRuns({ styleRuns, replacement }, start, end, count)
  state.replacement = edited.replacement
  return edited.styleRuns
}

/** Writes the working text into the node. `commitTextEdit` records the whole edit for undo. */
export function applyText(
  { editor, node, textEditor, state }: EditedText,
  styleRuns: StyleRun[],
): void {
  const changes = withSameSide(node, { text: state.text, styleRuns })
  editor.graph.updateNode(node.id, withReleasedTextBox(node, changes))
  textEditor.rebuildParagraph(node)
  editor.fitEditedText()
  editor.requestRender()
}
