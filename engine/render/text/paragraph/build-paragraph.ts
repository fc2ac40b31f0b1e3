import type { Color as LibraryColor, Paragraph, TypefaceFontProvider } from 'canvaskit-wasm'
import type { Point } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import { freeWidthShareOnLeft } from '../../../document/text/text-alignment'
import { wrapsInLayout } from '../../../document/text/wraps-in-layout'
import { deleteAfter } from '../../library/deletion'
import type { GraphicsLibrary } from '../../library/graphics-library'
import { paragraphStyleOf, textStyleOf } from './paragraph-style'
import { pieceAt, textPieces } from './text-pieces'

export interface ParagraphContext {
  readonly graphicsLibrary: GraphicsLibrary
  readonly fontProvider: TypefaceFontProvider | null
}

export interface ParagraphOptions {
  halfLeading?: boolean
}

/** The options that text is drawn with. Whatever must line up with the glyphs uses them too. */
export const AS_DRAWN: ParagraphOptions = { halfLeading: true }

/** Stands for "no limit" in layout widths and picture bounds. */
export const UNBOUNDED_SIZE = 1_000_000

/**
 * The library indents a line that starts at the left edge by half of its first letter's spacing.
 * This extra width keeps the full lines of centered and right-aligned text from doing so.
 */
const SPACED_LINE_MARGIN = 0.01

export function layoutWidth(node: SceneNode, width?: number | null): number {
  if (width !== undefined && width !== null) return width
  return node.textAutoResize === 'WIDTH_AND_HEIGHT' ? UNBOUNDED_SIZE : node.width || UNBOUNDED_SIZE
}

/** Shapes and lays out a text node. The caller deletes the paragraph. */
export function buildParagraph(
  { graphicsLibrary: library, fontProvider }: ParagraphContext,
  node: SceneNode,
  color: LibraryColor = library.BLACK,
  { halfLeading = false }: ParagraphOptions = {},
): Paragraph {
  if (!fontProvider) throw new Error('Font provider not initialized')
  const look = { color, halfLeading }
  const style = paragraphStyleOf(library, node, look)
  const paragraph = deleteAfter(
    library.ParagraphBuilder.MakeFromFontProvider(style, fontProvider),
    (builder) => {
      for (const piece of textPieces(node)) {
        if (piece.style) builder.pushStyle(textStyleOf(library, node, look, piece.style))
        builder.addText(piece.text)
        if (piece.style) builder.pop()
      }
      return builder.build()
    },
  )
  const margin = node.letterSpacing !== 0 && freeWidthShareOnLeft(node) > 0 ? SPACED_LINE_MARGIN : 0
  paragraph.layout(layoutWidth(node) + margin)
  // Lines are aligned within the layout width, so it has to shrink to the text.
  if (node.textAutoResize === 'WIDTH_AND_HEIGHT') {
    const line = Math.ceil(paragraph.getLongestLine())
    const width = wrapsInLayout(node) ? node.width : Math.max(node.width || 1, line)
    paragraph.layout(width + margin)
  }
  return paragraph
}

/** Where in the node's box the top-left corner of its paragraph is drawn. */
export function paragraphOrigin(node: SceneNode, paragraph: Paragraph): Point {
  const share = freeWidthShareOnLeft(node)
  // Text that outgrew a box which has not been refitted yet grows away from its aligned side.
  const overflow =
    node.textAutoResize === 'WIDTH_AND_HEIGHT'
      ? Math.max(0, paragraph.getMaxWidth() - node.width)
      : 0
  return {
    x: -share * overflow - (share === 0 ? leastLeadingSpacing(node, paragraph) / 2 : 0),
    y: verticalTextOffset(node, paragraph.getHeight()),
  }
}

/**
 * The smallest letter spacing that a line begins with. Moving the paragraph by half of a larger one
 * would cut off the first letter of that line.
 */
function leastLeadingSpacing(node: SceneNode, paragraph: Paragraph): number {
  if (node.styleRuns.every(({ style }) => style.letterSpacing === undefined))
    return node.letterSpacing
  const pieces = textPieces(node)
  const spacings = paragraph
    .getLineMetrics()
    .filter((line) => line.endExcludingWhitespaces > line.startIndex)
    .map((line) => pieceAt(pieces, line.startIndex)?.style?.letterSpacing ?? node.letterSpacing)
  return spacings.length > 0 ? Math.min(...spacings) : node.letterSpacing
}

/** How far `textAlignVertical` moves the content down in the node's box. */
export function verticalTextOffset(node: SceneNode, contentHeight: number): number {
  const freeHeight = Math.max(0, node.height - contentHeight)
  if (node.textAlignVertical === 'CENTER') return freeHeight / 2
  return node.textAlignVertical === 'BOTTOM' ? freeHeight : 0
}
