/*
 * Sets alignment and line height of a text, each as one undo entry through `editLayer`. Without an
 * editable text the setters do nothing.
 */
import type {
  TextAlignHorizontal,
  TextAlignVertical,
} from '../../../engine/document/records/text-style'
import { alignedSide } from '../../../engine/document/text/text-alignment'
import type { Island } from '../island'
import { type EditOptions, editableText, editLayer, fieldValue } from './edit-layer'

const MIN_LINE_HEIGHT = 0.5

/** Button titles and undo labels, in the order of the buttons. */
export const HORIZONTAL_ALIGN_LABELS: Record<TextAlignHorizontal, string> = {
  LEFT: '左对齐',
  CENTER: '居中对齐',
  RIGHT: '右对齐',
  JUSTIFIED: '两端对齐',
}

export const VERTICAL_ALIGN_LABELS: Record<TextAlignVertical, string> = {
  TOP: '顶部对齐',
  CENTER: '垂直居中',
  BOTTOM: '底部对齐',
}

export function setHorizontalAlign(island: Island, side: TextAlignHorizontal): void {
  const node = editableText(island)
  if (!node) return
  // The value to store depends on the text's direction as well as on the side, while the undo
  // label names the side that was pressed.
  const textAlignHorizontal = alignedSide(node, side)
  editLayer(island, node, { textAlignHorizontal }, HORIZONTAL_ALIGN_LABELS[side])
}

export function setVerticalAlign(island: Island, textAlignVertical: TextAlignVertical): void {
  const node = editableText(island)
  if (node) editLayer(island, node, { textAlignVertical }, VERTICAL_ALIGN_LABELS[textAlignVertical])
}

/** `value` is a multiple of the font size. */
export function setLineHeight(island: Island, value: number, options?: EditOptions): void {
  const node = editableText(island, options)
  if (!node) return
  // 0.2 is raised to 0.5, and so is NaN, which counts as 0.
  const factor = Math.max(MIN_LINE_HEIGHT, fieldValue(value))
  // Line heights are stored as absolute sizes, so each run needs its own. With a factor of 1.5, a
  // text of size 20 gets 30 and a run of size 40 gets 60.
  const styleRuns = node.styleRuns.map((run) => ({
    ...run,
    style: { ...run.style, lineHeight: factor * (run.style.fontSize ?? node.fontSize) },
  }))
  editLayer(island, node, { lineHeight: factor * node.fontSize, styleRuns }, '修改行高', options)
}
