import type { LineMetrics, Paragraph, RectWithDirection } from 'canvaskit-wasm'
import type { BoundsRect, LocalPoint, Point } from '../../../document/records/point'
import type { SceneNode } from '../../../document/records/scene-node'
import type { GraphicsLibrary } from '../../library/graphics-library'
import { paragraphOrigin } from '../paragraph/build-paragraph'
import { paragraphText } from '../paragraph/text-pieces'
import {
  graphemeAt,
  nearestGraphemeBoundary,
  nextGraphemeBoundary,
  previousGraphemeBoundary,
  type TextRange,
} from './text-boundaries'

/** A vertical line in the node's coordinates. */
export interface CaretRect {
  x: number
  y0: number
  y1: number
}

/** A text and its paragraph. The functions here take and return the node's coordinates and offsets. */
export interface LaidOutText {
  library: GraphicsLibrary
  node: SceneNode
  paragraph: Paragraph
}

export interface TextPosition {
  offset: number
  /** At a line wrap, whether the offset means the upper line's end, not the next one's start. */
  isUpstream?: boolean
}

/** The grapheme boundary nearest to the point. */
export function positionAtPoint(text: LaidOutText, { x, y }: LocalPoint): TextPosition {
  const origin = originOf(text)
  const { pos } = text.paragraph.getGlyphPositionAtCoordinate(x - origin.x, y - origin.y)
  const hit = nearestGraphemeBoundary(text.node.text, toTextOffset(text.node, pos))
  const offset = nearestCaretAround(text, hit, { x, y })
  return { offset, isUpstream: y < (caretRectAt(text, { offset })?.y0 ?? y) }
}

/** Corrects the library's hit test, which is off by one for multi-glyph letters, as in Arabic. */
function nearestCaretAround(text: LaidOutText, offset: number, { x, y }: LocalPoint): number {
  const distanceTo = (candidate: number) => {
    const caret = caretRectAt(text, { offset: candidate })
    return caret && caret.y0 <= y && y < caret.y1 ? Math.abs(caret.x - x) : Infinity
  }
  const distance = distanceTo(offset)
  // For a point past the end of a wrapped line, the offset is correct but its caret is a line down.
  if (distance === Infinity) return offset
  const neighbors = [previousGraphemeBoundary, nextGraphemeBoundary].map((step) =>
    step(text.node.text, offset),
  )
  return neighbors.find((neighbor) => distanceTo(neighbor) < distance) ?? offset
}

/** The line that holds the position, without its trailing whitespace. */
export function lineRangeAt(text: LaidOutText, position: TextPosition): TextRange | null {
  const { offset } = position
  const line = lineAt(text, endsWrappedLine(text, position) ? offset - 1 : offset)
  if (!line) return null
  const { node } = text
  if (isOnEmptyLastLine(node, offset)) return [offset, offset]
  return [toTextOffset(node, line.startIndex), toTextOffset(node, line.endExcludingWhitespaces)]
}

/** Null where the text is truncated. */
export function caretRectAt(text: LaidOutText, position: TextPosition): CaretRect | null {
  const { offset } = position
  const { node, library } = text
  if (isOnEmptyLastLine(node, offset)) return caretOnEmptyLine(text, offset)
  const isAtEnd = offset >= node.text.length || endsWrappedLine(text, position)
  const index = isAtEnd ? Math.min(offset, node.text.length) - 1 : offset
  const [box] = rectsOf(text, graphemeAt(node.text, index))
  if (!box) return null
  const [left = 0, top = 0, right = 0, bottom = 0] = box.rect
  const isRightToLeft = box.dir.value === library.TextDirection.RTL.value
  const origin = originOf(text)
  return {
    x: origin.x + (isAtEnd === isRightToLeft ? left : right),
    y0: origin.y + top,
    y1: origin.y + bottom,
  }
}

export function rangeRects(text: LaidOutText, range: TextRange): BoundsRect[] {
  const origin = originOf(text)
  return rectsOf(text, range).map(({ rect: [left = 0, top = 0, right = 0, bottom = 0] }) => ({
    x: origin.x + left,
    y: origin.y + top,
    width: right - left,
    height: bottom - top,
  }))
}

function originOf({ node, paragraph }: LaidOutText): Point {
  return paragraphOrigin(node, paragraph)
}

function rectsOf(
  { library, node, paragraph }: LaidOutText,
  [start, end]: TextRange,
): RectWithDirection[] {
  return paragraph.getRectsForRange(
    toParagraphOffset(node, start),
    toParagraphOffset(node, end),
    library.RectHeightStyle.Max,
    library.RectWidthStyle.Tight,
  )
}

function endsWrappedLine(text: LaidOutText, { offset, isUpstream }: TextPosition): boolean {
  const { node } = text
  if (!isUpstream || offset === 0 || node.text[offset - 1] === '\n') return false
  return lineAt(text, offset)?.startIndex === toParagraphOffset(node, offset)
}

function isOnEmptyLastLine({ text }: SceneNode, offset: number): boolean {
  return offset >= text.length && (text === '' || text.endsWith('\n'))
}

function caretOnEmptyLine(text: LaidOutText, offset: number): CaretRect | null {
  const line = lineAt(text, offset)
  if (!line) return null
  const origin = originOf(text)
  const bottom = origin.y + text.paragraph.getHeight()
  return { x: origin.x + line.left, y0: bottom - line.height, y1: bottom }
}

/** Searches the metrics, because `getLineNumberAt` is wrong for multi-byte text and at the end. */
function lineAt({ node, paragraph }: LaidOutText, offset: number): LineMetrics | undefined {
  const lines = paragraph.getLineMetrics()
  if (isOnEmptyLastLine(node, offset)) return lines.at(-1)
  // After a final line feed, the empty last line claims to start at that line feed.
  const textLines = node.text.endsWith('\n') && lines.length > 1 ? lines.slice(0, -1) : lines
  const index = toParagraphOffset(node, offset)
  return textLines.findLast((line) => line.startIndex <= index)
}

/** Offsets differ where the text case changes the length: "ß" is shaped as "SS". */
function toParagraphOffset(node: SceneNode, offset: number): number {
  if (node.textCase === 'ORIGINAL') return offset
  return paragraphText({ ...node, text: node.text.slice(0, offset) }).length
}

function toTextOffset(node: SceneNode, paragraphOffset: number): number {
  let offset = Math.min(paragraphOffset, node.text.length)
  while (offset > 0 && toParagraphOffset(node, offset) > paragraphOffset) offset--
  return offset
}
