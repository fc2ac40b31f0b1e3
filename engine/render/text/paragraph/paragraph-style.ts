/*
 * Translates a text node into the paragraph and text styles of the graphics library. The paragraph
 * style holds alignment, direction and truncation, and embeds the text style of the node itself.
 * The same text style function also serves single style runs, whose fields are first resolved
 * against the node. Colors come from the first visible solid fill, with the color of the shared
 * look as the fallback.
 */
import type { Color as LibraryColor, ParagraphStyle, TextAlign, TextStyle } from 'canvaskit-wasm'
import type { FillPaint } from '../../../document/records/paint'
import type { SceneNode } from '../../../document/records/scene-node'
import {
  type CharacterStyle,
  defaultFontSize,
  type RunStyle,
} from '../../../document/records/text-style'
import { alignedSide } from '../../../document/text/text-alignment'
import { resolveTextDirection } from '../../../document/text/text-direction'
import { resolveCharacterStyle } from '../../../fonts/node-fonts'
import type { GraphicsLibrary } from '../../library/graphics-library'
import { paragraphFont } from './paragraph-fonts'

/** What all styles of one paragraph have in common. */
interface ParagraphLook {
  /**
   * Used for text whose run has no visible solid fill. The fills of the node itself are not read
   * here.
   */
  color: LibraryColor
  /** Spreads the line height evenly above and below the glyphs, as CSS does. */
  halfLeading: boolean
}

/** The line height as a multiple of the font size, when no node or shaped line provides one. */
export const NOMINAL_LINE_HEIGHT = 1.2

const ELLIPSIS = '…'

export function paragraphStyleOf(
  library: GraphicsLibrary,
  node: SceneNode,
  look: ParagraphLook,
): ParagraphStyle {
  const isRightToLeft = resolveTextDirection(node) === 'RTL'
  // Without `ENDING` truncation the spread adds nothing, so neither an ellipsis nor a line limit
  // is set.
  return new library.ParagraphStyle({
    textAlign: textAlignOf(library, node),
    textDirection: isRightToLeft ? library.TextDirection.RTL : library.TextDirection.LTR,
    textHeightBehavior:
      node.leadingTrim === 'CAP_HEIGHT' ? library.TextHeightBehavior.DisableAll : undefined,
    replaceTabCharacters: true,
    ...(node.textTruncation === 'ENDING' && { ellipsis: ELLIPSIS, maxLines: lineLimit(node) }),
    textStyle: textStyleOf(library, node, look),
  })
}

/** The node's text style, or that of one of its style runs. */
export function textStyleOf(
  library: GraphicsLibrary,
  node: SceneNode,
  { color, halfLeading }: ParagraphLook,
  run?: RunStyle,
): TextStyle {
  const style = resolveCharacterStyle(node, run)
  const { families, weight, variations } = paragraphFont(style)
  const features = style.fontFeatures.map(({ tag, enabled }) => ({
    name: tag.toLowerCase(),
    value: enabled ? 1 : 0,
  }))
  // The decoration falls back to this color too, so an underline without a solid fill of its own
  // follows its run.
  const textColor = solidColorOf(library, run?.fills) ?? color
  // The library takes the line height as a multiple of the font size: 30 at size 20 becomes 1.5. A
  // line height of zero or null leaves the multiplier unset, so the font's own metrics apply.
  return new library.TextStyle({
    color: textColor,
    fontFamilies: families,
    fontStyle: {
      weight: { value: weight },
      slant: style.italic ? library.FontSlant.Italic : library.FontSlant.Upright,
    },
    fontVariations: variations.length > 0 ? variations : undefined,
    fontFeatures: features.length > 0 ? features : undefined,
    fontSize: style.fontSize,
    locale: style.textLanguage ?? undefined,
    letterSpacing: style.letterSpacing || 0,
    heightMultiplier: style.lineHeight ? style.lineHeight / style.fontSize : undefined,
    halfLeading,
    ...decorationOf(library, style, textColor),
  })
}

export function firstSolidFill(fills: readonly FillPaint[] = []): FillPaint | undefined {
  return fills.find((fill) => fill.visible && fill.type === 'SOLID')
}

function decorationOf(
  library: GraphicsLibrary,
  style: CharacterStyle,
  textColor: LibraryColor,
): TextStyle {
  const { Solid, Dotted, Wavy } = library.DecorationStyle
  const decorations = {
    NONE: library.NoDecoration,
    UNDERLINE: library.UnderlineDecoration,
    STRIKETHROUGH: library.LineThroughDecoration,
  }
  return {
    decoration: decorations[style.textDecoration],
    decorationStyle: { SOLID: Solid, DOTTED: Dotted, WAVY: Wavy }[style.textDecorationStyle],
    decorationThickness: style.textDecorationThickness ?? undefined,
    decorationColor: solidColorOf(library, style.textDecorationFills) ?? textColor,
  }
}

function solidColorOf(
  library: GraphicsLibrary,
  fills?: readonly FillPaint[],
): LibraryColor | undefined {
  const fill = firstSolidFill(fills)
  if (!fill) return undefined
  const { r, g, b, a } = fill.color
  // The fill's opacity scales the color's alpha: 0.5 and 0.5 give 0.25.
  return library.Color4f(r, g, b, a * fill.opacity)
}

function textAlignOf(library: GraphicsLibrary, node: SceneNode): TextAlign {
  const { Left, Right, Center, Justify } = library.TextAlign
  return { LEFT: Left, RIGHT: Right, CENTER: Center, JUSTIFIED: Justify }[alignedSide(node)]
}

/**
 * An explicit positive `maxLines` wins. Otherwise the limit is the number of whole lines that fit
 * the height: 100 at font size 20 without a line height gives a step of 24 and 4 lines. A box
 * lower than one line still gets 1, and a height of zero or less sets no limit.
 */
function lineLimit({ maxLines, height, lineHeight, fontSize }: SceneNode): number | undefined {
  if (maxLines && maxLines > 0) return maxLines
  if (height <= 0) return undefined
  const step = lineHeight || (fontSize || defaultFontSize) * NOMINAL_LINE_HEIGHT
  return Math.max(1, Math.floor(height / step))
}
