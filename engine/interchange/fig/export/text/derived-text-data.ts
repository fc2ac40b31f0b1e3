/*
 * Produces the laid-out form of a text: glyph outlines with positions and advances, baselines and
 * character offsets. One builder makes a quick one-line estimate, the other follows a shaped
 * layout or else flows the glyphs into lines by their advances. Both end in the same assembly
 * step, which adds the box size and the fixed fields. Outlines are interned into the message's
 * blobs, so glyphs hold an index instead of bytes.
 */
import type { SceneNode } from '../../../../document/records/scene-node'
import { styleNameForWeight } from '../../../../document/text/font-style-name'
import { glyphOutlineRuns } from '../../../../fonts/parsed-face'
import { nominalLineHeight } from '../../../../render/text/outline/measured-lines'
import type { DerivedGlyphLayout } from '../../../../render/text/paragraph/glyph-layout'
import type { Baseline, DerivedTextData, FontMetaData, KiwiGlyph } from '../../../kiwi/values'
import { type FigExportContext, type FontDigests, internBlob } from '../export-context'
import { buildFontMetaData } from './font-names'
import { pathCommandsToBlob } from './glyph-blob'
import { type GlyphAdvance, glyphAdvances, lineBreakOffsets } from './line-breaks'

/**
 * Share of the font size that is taken off the line height to estimate the ascent.
 */
const DESCENT_RATIO = 0.2

interface DerivedTextParts {
  node: SceneNode
  glyphs: KiwiGlyph[]
  fontMetaData: FontMetaData[]
  logicalIndexToCharacterOffsetMap: number[]
  /** Defaults to one line over the whole text. */
  baselines?: Baseline[]
}

/** The laid-out text that a reader draws until it has shaped the text itself. */
export function assembleDerivedTextData({
  node,
  baselines,
  ...parts
}: DerivedTextParts): DerivedTextData {
  // The clamp keeps the index of an empty text at 0 instead of -1.
  const lastCharacter = Math.max(node.text.length - 1, 0)
  return {
    layoutSize: { x: node.width, y: node.height },
    baselines: baselines ?? [estimatedBaseline(node, 0, 0, lastCharacter, node.width)],
    ...parts,
    derivedLines: [{ directionality: 'LTR' }],
    truncationStartIndex: -1,
    truncatedHeight: -1,
  }
}

/** A one-line estimate from the node's imported glyphs or from unshaped outlines. */
export function buildExportDerivedTextData(
  context: FigExportContext,
  node: SceneNode,
  digests: FontDigests,
): DerivedTextData {
  const average = averageWidthOf(node)
  // There is one more offset than there are characters, and the last is the full width: 4
  // characters in a width of 100 give 0, 25, 50, 75, 100.
  const offsets = Array.from({ length: node.text.length + 1 }, (_, index) => index * average)
  const runStyles = node.styleRuns.map(({ style }) => style)
  return assembleDerivedTextData({
    node,
    glyphs: node.figmaDerivedTextGlyphs?.length
      ? keptGlyphs(context, node)
      : outlinedGlyphs(context, node),
    fontMetaData: buildFontMetaData(node, runStyles, digests),
    logicalIndexToCharacterOffsetMap: offsets,
  })
}

function keptGlyphs(context: FigExportContext, node: SceneNode): KiwiGlyph[] {
  const glyphs = node.figmaDerivedTextGlyphs ?? []
  return glyphs.map(({ commandsBlob, x, y, fontSize }, index) => {
    const next = glyphs[index + 1]
    return {
      commandsBlob: internBlob(context, commandsBlob),
      position: { x, y },
      fontSize,
      firstCharacter: index,
      advance: next ? Math.max(next.x - x, 0) : averageWidthOf(node),
      rotation: 0,
    }
  })
}

function outlinedGlyphs(context: FigExportContext, node: SceneNode): KiwiGlyph[] {
  const { fontFamily, text, fontSize } = node
  const style = styleNameForWeight(node.fontWeight, node.italic)
  // Without outlines the list is empty, and the text is written without glyphs.
  const runs = context.glyphOutlines.getGlyphOutlineMetrics(fontFamily, style, text, fontSize) ?? []
  const average = averageWidthOf(node)
  return runs.map(({ commands, x, advance }, index) => ({
    commandsBlob: internBlob(context, pathCommandsToBlob(commands, fontSize)),
    position: { x: x || index * average, y: nominalLineHeight(node) },
    fontSize,
    firstCharacter: index,
    advance: advance || average,
    rotation: 0,
  }))
}

/** Places the glyphs by the shaped layout, or by their advances where there is none. */
export function buildDerivedTextData(
  node: SceneNode,
  digests: FontDigests,
  layout: DerivedGlyphLayout | null,
  blobs?: Pick<FigExportContext, 'blobs' | 'blobIndexByHex'>,
): DerivedTextData {
  const { fontFamily, text, fontSize } = node
  const style = styleNameForWeight(node.fontWeight, node.italic)
  // An empty list makes `glyphAdvances` estimate one advance for each code unit instead.
  const runs = glyphOutlineRuns(fontFamily, style, text, fontSize) ?? []
  const average = averageWidthOf(node)
  const advances = glyphAdvances(text, runs, average, fontSize)
  // With a layout there are no breaks, so this flows everything as one line. Its positions then
  // serve only glyphs that the layout doesn't cover.
  const lines = flowLines(node, advances, lineBreakOffsets(node, runs, advances, average, layout))
  const shapedGlyphs = new Map(layout?.glyphs.map((glyph) => [glyph.firstCharacter, glyph]))
  // Outlines come one for each code point, while the shaper counts UTF-16 code units.
  const offsets = runs.length > 0 ? Array.from(text.matchAll(/./gsu), ({ index }) => index) : []

  const glyphs = advances.map(({ advance, commands }, index): KiwiGlyph => {
    // For "a😀b" the offsets are 0, 1, 3, so the third glyph starts at character 3 and not at 2.
    // Without this the lookup in `shapedGlyphs` would miss or hit the wrong glyph after an emoji.
    const firstCharacter = offsets[index] ?? index
    const shaped = shapedGlyphs.get(firstCharacter)
    const { x, y } = lines.positions[index]!
    // Without `blobs`, or for a glyph with nothing to draw, the glyph is written without an
    // outline but keeps its position and advance.
    const outline = blobs && commands.length > 0 && pathCommandsToBlob(commands, fontSize)
    return {
      commandsBlob: outline ? internBlob(blobs, outline) : undefined,
      position: shaped ? { x: shaped.x, y: shaped.y } : { x, y: layout?.baseline ?? y },
      fontSize,
      firstCharacter,
      advance: (shaped?.advance ?? advance) / fontSize,
      rotation: 0,
    }
  })
  return assembleDerivedTextData({
    node,
    glyphs,
    fontMetaData: buildFontMetaData(node, [], digests),
    baselines: layout?.baselines ?? lines.baselines,
    logicalIndexToCharacterOffsetMap: layout?.logicalIndexToCharacterOffsetMap ?? lines.offsets,
  })
}

/**
 * With advances of 10, a line height of 20 and a break at 2, "abcd" gets the positions (0, 20),
 * (10, 20), (0, 40), (10, 40) and two baselines of width 20, for characters 0 to 2 and 2 to 4. The
 * end of a line is exclusive.
 */
function flowLines(node: SceneNode, advances: readonly GlyphAdvance[], breaks: readonly number[]) {
  const lineStarts = new Set(breaks)
  const baselines: Baseline[] = []
  let start = 0
  let width = 0
  function closeLine(end: number): void {
    baselines.push(estimatedBaseline(node, baselines.length, start, end, width))
    start = end
    width = 0
  }
  const positions = advances.map(({ advance }, index) => {
    // The line is closed before the position is taken, so the glyph at the break starts the new
    // line at x = 0.
    if (lineStarts.has(index)) closeLine(index)
    const position = { x: width, y: (baselines.length + 1) * nominalLineHeight(node) }
    width += advance
    return position
  })
  // The offsets end with the width of the last line, so they must be built before `closeLine`
  // resets `width` to 0.
  const offsets = [...positions.map(({ x }) => x), width]
  // An empty text gets an empty list of baselines, which also keeps the default baseline from
  // being used.
  if (node.text) closeLine(node.text.length)
  return { positions, offsets, baselines }
}

function estimatedBaseline(
  node: SceneNode,
  line: number,
  firstCharacter: number,
  endCharacter: number,
  width: number,
): Baseline {
  const lineHeight = nominalLineHeight(node)
  // A line height of 20 with a font size of 16 gives an ascent of 20 - 3.2 = 16.8. The clamp
  // matters for line heights below a fifth of the font size.
  const lineAscent = Math.max(lineHeight - DESCENT_RATIO * node.fontSize, 0)
  const position = { x: 0, y: (line + 1) * lineHeight }
  return { firstCharacter, endCharacter, position, width, lineHeight, lineAscent }
}

function averageWidthOf({ text, width }: SceneNode): number {
  // The average is per UTF-16 code unit. The check avoids a division by zero for an empty text.
  return text ? width / text.length : 0
}
