/*
 * Writes a text node as one `text` element, with a `tspan` for each styled run. The node's
 * attributes are built first and then handed to the spans, because a span must know what it
 * inherits in order to undo it. `textContent` cuts the string into plain and styled pieces with an
 * offset that moves only forward, which requires the runs in order of their start.
 */
import type { FillPaint } from '../../../document/records/paint'
import type { SceneNode } from '../../../document/records/scene-node'
import {
  defaultFontSize,
  defaultFontWeight,
  type RunStyle,
  type TextDecoration,
} from '../../../document/records/text-style'
import { resolveTextDirection } from '../../../document/text/text-direction'
import { roundTo } from '../../paths/write-path-data'
import type { ExportContext } from './export-context'
import { fillAttributeList, NO_FILL } from './fill-attributes'
import { strokeAttributes } from './stroke-attributes'
import { type Attributes, element, type SvgElement } from './svg-element'

/**
 * Decorations missing here give undefined, so the attribute is not written.
 */
const CSS_DECORATIONS: Partial<Record<TextDecoration, string>> = {
  UNDERLINE: 'underline',
  STRIKETHROUGH: 'line-through',
}
const CSS_IDENTIFIER = /^-?[\p{L}_][\p{L}\d_-]*$/u

/** The text on one baseline: wrapping, line height, text case and truncation are not written. */
export function textElement(context: ExportContext, node: SceneNode): SvgElement {
  const fill = firstFillAttributes(context, node, node.fills)
  const stroke = strokeAttributes(context, node)
  const isRightToLeft = resolveTextDirection(node) === 'RTL'
  const { x, anchor } = horizontalAnchor(node, isRightToLeft)
  // The baseline lies one font size below the top of the box. "stroke fill" paints the stroke
  // first, so the glyphs' fill covers its inner half.
  const attributes = {
    x: roundTo(x),
    y: node.fontSize || defaultFontSize,
    'font-family': cssFontFamily(node.fontFamily),
    'font-size': node.fontSize || undefined,
    'font-weight': node.fontWeight === defaultFontWeight ? undefined : node.fontWeight,
    'font-style': node.italic ? 'italic' : undefined,
    ...fill,
    direction: isRightToLeft ? 'rtl' : undefined,
    'text-anchor': anchor,
    'text-decoration': CSS_DECORATIONS[node.textDecoration],
    'letter-spacing': roundTo(node.letterSpacing) || undefined,
    ...stroke,
    'paint-order': stroke.stroke && 'stroke fill',
  }
  return element('text', attributes, textContent(context, node, attributes))
}

function firstFillAttributes(
  context: ExportContext,
  node: SceneNode,
  fills: readonly FillPaint[],
): Attributes {
  // Cut down to one fill before the conversion, so that fills that aren't used add no definitions
  // to the context.
  const firstFill = fills.filter(({ visible }) => visible).slice(0, 1)
  const [fill = NO_FILL] = fillAttributeList(context, node, firstFill)
  // A copy, because `spanAttributes` writes into the result and `NO_FILL` is a shared constant.
  return { ...fill }
}

/** "LEFT" and "RIGHT" mean the start and the end of the line, as SVG's anchors do. */
function horizontalAnchor(
  { textAlignHorizontal: align, width }: SceneNode,
  isRightToLeft: boolean,
): { x: number; anchor?: string } {
  if (align === 'CENTER') return { x: width / 2, anchor: 'middle' }
  // With right-to-left text the line ends at the left edge: in a box 200 wide, x is 0 instead of
  // 200.
  if (align === 'RIGHT') return { x: isRightToLeft ? 0 : width, anchor: 'end' }
  return { x: isRightToLeft ? width : 0 }
}

/** The attribute is parsed as CSS, where a name such as "Source Sans 3" needs quotes. */
function cssFontFamily(family: string | undefined): string | undefined {
  if (!family) return undefined
  // A name of several words may stay unquoted if each word is a CSS identifier. A comma or a
  // double space fails the test, so the name is quoted as a whole.
  if (family.split(' ').every((word) => CSS_IDENTIFIER.test(word))) return family
  return `'${family.replace(/['\\]/g, '\\$&')}'`
}

function textContent(
  context: ExportContext,
  node: SceneNode,
  inherited: Attributes,
): SvgElement['children'] {
  const { text, styleRuns } = node
  const content: (SvgElement | string)[] = []
  let offset = 0
  const takeUntil = (end: number) => {
    // An end before the offset yields an empty piece, and one past the text is cut off, so
    // overlapping or overlong runs neither repeat nor skip characters.
    const piece = text.slice(offset, Math.max(offset, end))
    offset += piece.length
    return piece
  }
  // For "Hello world" with a run at 6 of length 5, "Hello " is added plain and "world" as a span.
  // `toSorted` leaves the node's own array untouched.
  for (const { start, length, style } of styleRuns.toSorted((a, b) => a.start - b.start)) {
    content.push(takeUntil(start))
    const styled = takeUntil(start + length)
    if (!styled) continue
    // Undefined fills let the span inherit the text's fill, while an empty list gives it "none".
    const fill = style.fills && firstFillAttributes(context, node, style.fills)
    content.push(element('tspan', spanAttributes(style, inherited, fill), [styled]))
  }
  return [...content, takeUntil(text.length)]
}

/**
 * If the text has a fill opacity of 0.5 and the span's fill has none, the span is given 1, as it
 * would otherwise be drawn at 0.5.
 */
function spanAttributes(style: RunStyle, inherited: Attributes, fill?: Attributes): Attributes {
  // A span inherits what it doesn't reset.
  if (fill && inherited['fill-opacity'] !== undefined) fill['fill-opacity'] ??= 1
  const resetsItalic = style.italic === false && inherited['font-style'] !== undefined
  // A letter spacing of 0 is written, since it can reset the text's spacing.
  return {
    'font-family': cssFontFamily(style.fontFamily),
    'font-size': style.fontSize,
    'font-weight': style.fontWeight,
    'font-style': style.italic ? 'italic' : resetsItalic ? 'normal' : undefined,
    'letter-spacing': style.letterSpacing === undefined ? undefined : roundTo(style.letterSpacing),
    'text-decoration': style.textDecoration && CSS_DECORATIONS[style.textDecoration],
    ...fill,
  }
}
