/*
 * Finds the caret rectangle by trying the most precise source first: the text editor's own caret,
 * then line metrics for an empty text, then the bounds of a laid-out glyph, and last a guess from
 * average character widths. Without a laid-out paragraph there is no rectangle at all.
 */
import type { SceneNode } from '../../../engine/document/records/scene-node'
import { freeWidthShareOnLeft } from '../../../engine/document/text/text-alignment'
import type { TextEditState } from '../../../engine/render/text/editing/text-editor'
import type { CaretRect } from '../../../engine/render/text/editing/text-geometry'
import { DEFAULT_LINE_HEIGHT } from '../../document/read-layer-node'
import type { Island } from '../island'

const LAST_LATIN_CODE_POINT = 0x24f
const LATIN_WIDTH_EM = 0.58

/** The caret of the text being edited, in the node's coordinates, for placing the IME window. */
export function estimateCaretRect(
  { editor: { textEditor } }: Island,
  node: SceneNode,
): CaretRect | null {
  const state = textEditor?.state
  if (!state?.paragraph) return null
  const exact = textEditor?.getCaretRect()
  if (exact) return exact
  // An empty text has no glyph to measure, so the first line's metrics give the position and
  // height.
  if (state.text === '') {
    const line = state.paragraph.getLineMetricsAt(0)
    return line && { x: line.left, y0: 0, y1: line.height }
  }
  return caretAtGlyph(state) ?? caretFromAverageWidths(node, state)
}

function caretAtGlyph({ paragraph, text, cursor, textDirection }: TextEditState): CaretRect | null {
  const glyph = paragraph?.getGlyphInfoAt(Math.max(0, Math.min(cursor, text.length) - 1))
  if (!glyph) return null
  const [left = 0, top = 0, right = 0, bottom = 0] = glyph.graphemeLayoutBounds
  const isAtRight = textDirection === 'RTL' ? cursor === 0 : cursor >= text.length
  return { x: isAtRight ? right : left, y0: top, y1: bottom }
}

/**
 * Only typed line breaks count as lines here, not wrapped ones. For "ab\ncd" with the cursor at 4,
 * font size 10, line height 12, no letter spacing, width 100 and half the free space on the left,
 * the line is 11.6 wide, so x is 44.2 + 5.8 = 50 and y runs from 12 to 24.
 */
export function caretFromAverageWidths(
  node: SceneNode,
  { text, cursor }: Pick<TextEditState, 'text' | 'cursor'>,
): CaretRect {
  const linesBefore = text.slice(0, cursor).split('\n')
  const lineIndex = linesBefore.length - 1
  const lineHeight = node.lineHeight || DEFAULT_LINE_HEIGHT * node.fontSize
  // A line wider than the node has no free space, so it starts at the left edge.
  const freeSpace = Math.max(0, node.width - estimateWidth(node, text.split('\n')[lineIndex]!))
  return {
    x: freeSpace * freeWidthShareOnLeft(node) + estimateWidth(node, linesBefore[lineIndex]!),
    y0: lineIndex * lineHeight,
    y1: (lineIndex + 1) * lineHeight,
  }
}

function estimateWidth({ fontSize, letterSpacing }: SceneNode, text: string): number {
  // Spreading the string walks code points, so a surrogate pair counts as one character. Letter
  // spacing is added between characters only.
  return [...text].reduce((width, character, index) => {
    const em = character.codePointAt(0)! > LAST_LATIN_CODE_POINT ? 1 : LATIN_WIDTH_EM
    return width + fontSize * em + (index > 0 ? letterSpacing : 0)
  }, 0)
}
