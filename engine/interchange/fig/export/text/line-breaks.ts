/*
 * Supplies the advances of a text's glyphs and the offsets at which its lines break. Breaks come
 * from measurement where outlines exist, and otherwise from a greedy fill of the node's width.
 */
import type { SceneNode } from '../../../../document/records/scene-node'
import type { GlyphRun, OutlineCommand } from '../../../../fonts/parsed-face'
import { measuredLineBreaks } from '../../../../render/text/outline/measured-lines'
import type { DerivedGlyphLayout } from '../../../../render/text/paragraph/glyph-layout'

const FALLBACK_ADVANCE_RATIO = 0.6
const OVERFLOW_TOLERANCE = 0.5

export interface GlyphAdvance {
  advance: number
  commands: OutlineCommand[]
}

/** Without glyphs, returns one estimated advance for each UTF-16 code unit. */
export function glyphAdvances(
  text: string,
  glyphs: readonly GlyphRun[],
  averageWidth: number,
  fontSize: number,
): GlyphAdvance[] {
  if (glyphs.length > 0) {
    return glyphs.map(({ advance, commands }) => ({ advance: advance || averageWidth, commands }))
  }
  // The average is 0 when the node has no width; a font size of 20 then gives 12.
  const advance = averageWidth || FALLBACK_ADVANCE_RATIO * fontSize
  return Array.from({ length: text.length }, () => ({ advance, commands: [] }))
}

/** The start offset of each line after the first. Empty when there is a shaped layout. */
export function lineBreakOffsets(
  node: SceneNode,
  glyphs: readonly GlyphRun[],
  advances: readonly GlyphAdvance[],
  averageWidth: number,
  layout: DerivedGlyphLayout | null,
): number[] {
  if (layout) return []
  const measured = glyphs.length > 0 ? measuredLineBreaks(node.text, node) : null
  return measured ?? greedyBreaks(node, advances, averageWidth)
}

function greedyBreaks(
  { text, width }: SceneNode,
  advances: readonly GlyphAdvance[],
  averageWidth: number,
): number[] {
  const offsets: number[] = []
  let lineWidth = 0
  let candidate = { offset: 0, lineWidth: 0 }
  advances.forEach((entry, index) => {
    const advance = entry.advance || averageWidth
    if (allowsBreakAfter(text, index)) {
      candidate = { offset: index + 1, lineWidth: lineWidth + advance }
    }
    // A line takes at least one glyph, however narrow the box, because of the check for a width
    // above 0.
    if (lineWidth > 0 && lineWidth + advance > width + OVERFLOW_TOLERANCE) {
      // A candidate at or before the last break belongs to an earlier line. The line then breaks
      // in the middle of a word, right before this glyph.
      const hasCandidate = candidate.offset > (offsets.at(-1) ?? 0)
      const chosen = hasCandidate ? candidate : { offset: index, lineWidth }
      offsets.push(chosen.offset)
      // What follows the break moves to the new line. With a width of 40 and advances of 10, "ab
      // cde" overflows at "d": the break goes to 3, and 40 - 30 = 10 remains for "c". If the
      // overflowing glyph is itself a space, the result is negative until its advance is added
      // below.
      lineWidth -= chosen.lineWidth
    }
    lineWidth += advance
  })
  return offsets
}

function allowsBreakAfter(text: string, index: number): boolean {
  const character = text[index]
  return character === ' ' || character === '\t' || (character === '-' && index < text.length - 1)
}
