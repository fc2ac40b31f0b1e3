/*
 * Turns a text node's character styles into the styles that ag-psd writes. The text is cut into
 * pieces, and each piece is given a complete style, resolved from the node and the piece's
 * overrides, with its font name looked up asynchronously.
 */
import type { TextStyle as PsdTextStyle, RGB, TextStyleRun } from 'ag-psd'
import type { Rgb } from '../../../../engine/document/records/color'
import type { SceneNode } from '../../../../engine/document/records/scene-node'
import type { RunStyle } from '../../../../engine/document/records/text-style'
import { resolveCharacterStyle } from '../../../../engine/fonts/node-fonts'
import {
  firstSolidFill,
  NOMINAL_LINE_HEIGHT,
} from '../../../../engine/render/text/paragraph/paragraph-style'
import { textPieces } from '../../../../engine/render/text/paragraph/text-pieces'
import { MIN_BOLD_WEIGHT, psdFontFaceName } from './psd-font-face-name'

const FALLBACK_FAMILY = 'ArialMT'
const TRACKING_UNITS_PER_EM = 1000

/** The node's character style, or with `overrides` that of one of its runs. */
export async function psdTextStyle(node: SceneNode, overrides?: RunStyle): Promise<PsdTextStyle> {
  const style = resolveCharacterStyle(node, overrides)
  // The minimum of 1 also keeps the tracking below from being divided by zero.
  const fontSize = Math.max(1, style.fontSize)
  const family = overrides?.fontFamily || node.fontFamily || FALLBACK_FAMILY
  const face = await psdFontFaceName(family, style.fontWeight, style.italic)
  // Without a face, the family stands in for the PostScript name, and the faux styles follow the
  // requested weight and slant. Tracking is relative to the font size: a spacing of 2 at size 40
  // gives 50.
  return {
    font: { name: face?.name ?? family },
    fontSize,
    fauxBold: face?.fauxBold ?? style.fontWeight >= MIN_BOLD_WEIGHT,
    fauxItalic: face?.fauxItalic ?? style.italic,
    autoLeading: false,
    leading: style.lineHeight ?? NOMINAL_LINE_HEIGHT * fontSize,
    tracking: Math.round((style.letterSpacing / fontSize) * TRACKING_UNITS_PER_EM),
    underline: style.textDecoration === 'UNDERLINE',
    strikethrough: style.textDecoration === 'STRIKETHROUGH',
    fillColor: psdFillColor(firstSolidFill(style.fills)?.color),
  }
}

/** Runs that cover the text exactly, even if the node's runs leave gaps or reach past its end. */
export function psdStyleRuns(node: SceneNode): Promise<TextStyleRun[]> {
  // Applying `textCase` could change the pieces' lengths.
  const pieces = textPieces({ ...node, textCase: 'ORIGINAL' })
  // The results keep the order of the pieces, whichever font loads first.
  return Promise.all(
    pieces.map(async ({ text, style }) => ({
      length: text.length,
      style: await psdTextStyle(node, style),
    })),
  )
}

/**
 * Channels go from 0–1 to 0–255, so 0.5 becomes 128. Text without a solid fill gets black.
 */
function psdFillColor({ r, g, b }: Rgb = { r: 0, g: 0, b: 0 }): RGB {
  return { r: Math.round(r * 255), g: Math.round(g * 255), b: Math.round(b * 255) }
}
