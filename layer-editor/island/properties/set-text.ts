import { normalizeLineBreaks } from '../../../engine/document/text/line-breaks'
import { shiftStyleRuns } from '../../text-style/shift-style-runs'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { type EditOptions, editableText, editLayer } from './edit-layer'

/** Replaces the selected layer's whole text; styles stay on the characters that remain. */
export function setText(island: Island, value: string, options?: EditOptions): void {
  const node = editableText(island, options)
  if (!node) return
  const text = normalizeLineBreaks(value)
  editLayer(
    island,
    node,
    { text, styleRuns: shiftStyleRuns(node.styleRuns, node.text, text) },
    '修改文字',
    options,
  )
  // Not before: that would remove a new text, which is still empty.
  finishTextEdit(island)
}

/** Removes the undo step of a canceled composition, which would change nothing. */
export function cancelComposition({ editor }: Island, coalesceKey: string): void {
  editor.undo.rollbackCoalesced(coalesceKey)
  editor.requestRender()
}
