import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { StyleRun } from '../../../engine/document/records/text-style'
import { normalizeLineBreaks } from '../../../engine/document/text/line-breaks'
import { replaceInStyleRuns } from '../../../engine/document/text/replace-in-style-runs'
import { type ChangedRange, changedRange } from '../../text-style/changed-range'
import { replaceWords } from '../../text-style/replace-words'
import type { TextRange } from '../../text-style/text-range'
import type { Island } from '../island'
import { finishTextEdit } from '../selection'
import { type EditOptions, editableText, editLayer } from './edit-layer'

interface TextOptions extends EditOptions {
  /** The characters of the new text that were just typed or pasted, if known. */
  inserted?: TextRange
}

/** Replaces the selected layer's whole text; styles stay on the characters that remain. */
export function setText(island: Island, value: string, options: TextOptions = {}): void {
  const node = editableText(island, options)
  if (!node) return
  const text = normalizeLineBreaks(value)
  const range = changedRange(node.text, text, options.inserted)
  const { styleRuns, replacement } = replaceInStyleRuns(
    { styleRuns: node.styleRuns, replacement: lastReplacement(island, node) },
    range.start,
    range.endBefore,
    range.endAfter - range.start,
  )
  island.textReplacement = replacement && { nodeId: node.id, text, run: replacement }
  const changes = {
    text,
    styleRuns: isRewrite(node, range) ? replaceWords(node, text, range) : styleRuns,
  }
  editLayer(island, node, changes, '修改文字', options)
  // Not before: that would remove a new text, which is still empty.
  finishTextEdit(island)
}

/** Whether several characters replace some of different styles, as when a correction is pasted. */
function isRewrite(
  { styleRuns }: SceneNode,
  { start, endBefore, endAfter }: ChangedRange,
): boolean {
  const edges = styleRuns.flatMap((run) => [run.start, run.start + run.length])
  return endAfter - start > 1 && edges.some((edge) => start < edge && edge < endBefore)
}

/** What this text's last edit replaced, without the characters that were undone since. */
function lastReplacement({ textReplacement }: Island, { id, text }: SceneNode): StyleRun | null {
  if (textReplacement?.nodeId !== id) return null
  const { run: replacement, text: lastText } = textReplacement
  if (text === lastText) return replacement
  const { start, endBefore, endAfter } = changedRange(lastText, text)
  if (start < endAfter) return null
  return replaceInStyleRuns({ styleRuns: [], replacement }, start, endBefore, 0).replacement
}

/** Removes the undo step of a canceled composition, which would change nothing. */
export function cancelComposition({ editor }: Island, coalesceKey: string): void {
  editor.undo.rollbackCoalesced(coalesceKey)
  editor.requestRender()
}
