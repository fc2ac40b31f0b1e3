import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { TextRange } from '../../text-style/text-range'
import { type TextStyleSummary, textStyleSummary } from '../../text-style/text-style-summary'
import type { Island } from '../island'
import { selectedNode } from '../selection'

/** The characters that the style controls act on. */
export interface TextSelectionInfo {
  range: TextRange
  /** No characters are selected on the canvas. */
  wholeText: boolean
  summary: TextStyleSummary
}

/** Null unless the node, by default the selected one, is a text. */
export function textSelectionInfo(
  island: Island,
  node: SceneNode | null = selectedNode(island),
): TextSelectionInfo | null {
  if (node?.type !== 'TEXT') return null
  const { state, textEditor } = island.editor
  const isEditing = state.editingTextId === node.id && textEditor?.nodeId === node.id
  return textRangeInfo(node, isEditing ? textEditor.getSelectionRange() : null)
}

/** Null stands for the whole text. */
export function textRangeInfo(node: SceneNode, selection: TextRange | null): TextSelectionInfo {
  const range: TextRange = selection ?? [0, node.text.length]
  return { range, wholeText: !selection, summary: textStyleSummary(node, range) }
}
