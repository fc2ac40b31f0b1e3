/*
 * Switches bold, italic and underline in a text being edited. A toggle reads the node's style and
 * the selection, then builds a change to either the style runs or a field of the node itself. One
 * shared step stores that change as a labelled undo step, lays out the paragraph again and asks
 * for a repaint.
 */
import type { NodeChanges } from '../../../document/records/scene-node'
import {
  BOLD_WEIGHT,
  REGULAR_WEIGHT,
  toggleBoldInRuns,
  toggleDecorationInRuns,
  toggleItalicInRuns,
} from '../../../document/text/toggle-style'
import type { EditedText } from './edited-text'

// Each toggle applies to the selection, or without one to the whole node.

export function toggleBold(edited: EditedText): void {
  const { styleRuns, fontWeight, text } = edited.node
  const range = edited.textEditor.getSelectionRange()
  // Without a selection, a weight above `BOLD_WEIGHT` counts as bold too, so the toggle takes it
  // down to `REGULAR_WEIGHT`.
  const changes = range
    ? { styleRuns: toggleBoldInRuns(styleRuns, ...range, fontWeight, text.length).runs }
    : { fontWeight: fontWeight >= BOLD_WEIGHT ? REGULAR_WEIGHT : BOLD_WEIGHT }
  applyStyle(edited, changes, 'Toggle bold')
}

export function toggleItalic(edited: EditedText): void {
  const { styleRuns, italic, text } = edited.node
  const range = edited.textEditor.getSelectionRange()
  const changes = range
    ? { styleRuns: toggleItalicInRuns(styleRuns, ...range, italic, text.length).runs }
    : { italic: !italic }
  applyStyle(edited, changes, 'Toggle italic')
}

export function toggleUnderline(edited: EditedText): void {
  const { styleRuns, textDecoration, text } = edited.node
  const range = edited.textEditor.getSelectionRange()
  const changes: NodeChanges = range
    ? {
        styleRuns: toggleDecorationInRuns(
          styleRuns,
          ...range,
          'UNDERLINE',
          textDecoration,
          text.length,
        ).runs,
      }
    : { textDecoration: textDecoration === 'UNDERLINE' ? 'NONE' : 'UNDERLINE' }
  applyStyle(edited, changes, 'Toggle underline')
}

function applyStyle(
  { editor, node, textEditor }: EditedText,
  changes: NodeChanges,
  label: string,
): void {
  // The change has to be in the node before `rebuildParagraph` reads that node, or the repaint
  // would show the old style.
  editor.updateNodeWithUndo(node.id, changes, label)
  textEditor.rebuildParagraph(node)
  editor.requestRender()
}
