/*
 * Changes the style of a text layer as one undoable edit. `applyTextStyle` finds the editable text
 * and the selected characters, and `styleCharacters` turns the wanted style into a node change for
 * `editLayer`; size and decoration changes go the same way. Without a text to edit, nothing
 * happens.
 */
import type { SceneNode } from '../../../engine/document/records/scene-node'
import {
  buildTextStyleChange,
  withScaledLineHeights,
} from '../../text-style/build-text-style-change'
import { isUniformly, type TextStyle } from '../../text-style/text-style-summary'
import type { Island } from '../island'
import { type EditOptions, editableText, editLayer, fieldValue } from '../properties/edit-layer'
import { type TextSelectionInfo, textSelectionInfo } from './text-selection-info'

/** Styles the characters selected on the canvas, or else the whole text, as one undo step. */
export function applyTextStyle(
  island: Island,
  change: Partial<TextStyle>,
  label: string,
  options?: EditOptions,
): void {
  const node = editableText(island, options)
  const info = textSelectionInfo(island, node)
  if (node && info) styleCharacters(island, node, info, change, label, options)
}

export function styleCharacters(
  island: Island,
  node: SceneNode,
  info: TextSelectionInfo,
  change: Partial<TextStyle>,
  label: string,
  options?: EditOptions,
): void {
  const update = buildTextStyleChange(node, info.range, change, info.wholeText)
  editLayer(
    island,
    node,
    change.fontSize ? withScaledLineHeights(node, update) : update,
    label,
    options,
  )
  const record = island.store.getState().adapter.metadataByNodeId.get(node.id)
  // A later fit would overwrite the size that the user chose.
  if (change.fontSize && record?.text_fit === 'pending') record.text_fit = 'done'
}

export function setFontSize(island: Island, size: number, options?: EditOptions): void {
  // A result of 0 is raised to 1, which also keeps `fontSize` truthy: `styleCharacters` skips the
  // line heights and the pending fit for a falsy size.
  applyTextStyle(island, { fontSize: Math.max(1, fieldValue(size)) }, '修改字号', options)
}

export function toggleDecoration(island: Island, decoration: 'UNDERLINE' | 'STRIKETHROUGH'): void {
  const summary = textSelectionInfo(island)?.summary
  if (!summary) return
  // Only text that has the decoration throughout loses it. Underlined text that gets STRIKETHROUGH
  // loses its underline, as the field holds one value.
  const textDecoration = isUniformly(summary.textDecoration, decoration) ? 'NONE' : decoration
  applyTextStyle(island, { textDecoration }, decoration === 'UNDERLINE' ? '下划线' : '删除线')
}
