import type { LineMetrics, ShapedLine, TypefaceFontProvider } from 'canvaskit-wasm'
import type { Point } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { wrapsInLayout } from '../../../document/text/wraps-in-layout'
import { fontManager } from '../../../fonts/font-manager'
import { deleteAfter } from '../../library/deletion'
import { loadGraphicsLibrary } from '../../library/graphics-library'
import { buildParagraph, layoutWidth } from './build-paragraph'
import { createOffsetConverter, withShapedLines } from './shaped-lines'
import { paragraphText } from './text-pieces'

export interface DerivedBaseline {
  firstCharacter: number
  endCharacter: number
  position: Point
  width: number
  lineY: number
  lineHeight: number
  lineAscent: number
}

interface DerivedGlyph extends Point {
  /** The index within its glyph run. */
  glyphIndex: number
  firstCharacter: number
  advance: number
}

/** Where the shaper put lines and glyphs. Character positions are UTF-16 offsets. */
export interface DerivedGlyphLayout {
  // These four describe the first line.
  lineHeight: number
  lineAscent: number
  lineWidth: number
  baseline: number
  baselines: DerivedBaseline[]
  glyphs: DerivedGlyph[]
  /** The x position at each offset, the end of the text included. */
  logicalIndexToCharacterOffsetMap: number[]
}

/** Shapes the node with the most recently attached font provider. Null without one. */
export async function deriveGlyphLayout(node: SceneNode): Promise<DerivedGlyphLayout | null> {
  const graphicsLibrary = await loadGraphicsLibrary()
  // The font manager knows only the part of a provider that it uses itself.
  const fontProvider = fontManager.provider() as TypefaceFontProvider | null
  if (!fontProvider) return null
  return deleteAfter(buildParagraph({ graphicsLibrary, fontProvider }, node), (paragraph) => {
    paragraph.layout(layoutWidth(node, wrapsInLayout(node) ? node.width : undefined))
    const metrics = paragraph.getLineMetrics()
    return withShapedLines(paragraph, (lines) => readGlyphLayout(node, lines, metrics))
  })
}

function readGlyphLayout(
  node: SceneNode,
  lines: readonly ShapedLine[],
  metrics: readonly LineMetrics[],
): DerivedGlyphLayout | null {
  const [firstLine] = metrics
  if (!firstLine || lines.length === 0) return null
  const toUtf16 = createOffsetConverter(paragraphText(node))
  const glyphs: DerivedGlyph[] = []
  const xByOffset = new Map<number, number>()
  for (const run of lines.flatMap((line) => line.runs)) {
    // Both lists have one more entry than there are glyphs, for the end of the run.
    run.offsets.forEach((offset, glyphIndex) => {
      const [x = 0, y = 0, nextX = x] = run.positions.subarray(2 * glyphIndex)
      const firstCharacter = toUtf16(offset)
      xByOffset.set(firstCharacter, x)
      if (glyphIndex < run.glyphs.length)
        glyphs.push({ glyphIndex, firstCharacter, x, y, advance: nextX - x })
    })
  }
  return {
    lineHeight: firstLine.height,
    lineAscent: Math.abs(firstLine.ascent),
    lineWidth: firstLine.width,
    baseline: firstLine.baseline,
    // Baselines come from the metrics, because the shaped lines leave empty lines out.
    baselines: metrics.filter((line) => line.startIndex < node.text.length).map(toBaseline),
    glyphs,
    logicalIndexToCharacterOffsetMap: fillGaps(xByOffset, node.text.length + 1),
  }
}

function toBaseline(line: LineMetrics): DerivedBaseline {
  const lineAscent = Math.abs(line.ascent)
  return {
    firstCharacter: line.startIndex,
    endCharacter: line.endIndex,
    position: { x: 0, y: line.baseline },
    width: line.width,
    lineY: line.startIndex === 0 ? 0 : line.baseline - lineAscent,
    lineHeight: line.height,
    lineAscent,
  }
}

/** An offset at which no glyph starts repeats the position before it. */
function fillGaps(xByOffset: ReadonlyMap<number, number>, length: number): number[] {
  let x = 0
  return Array.from({ length }, (_, offset) => {
    x = xByOffset.get(offset) ?? x
    return x
  })
}
