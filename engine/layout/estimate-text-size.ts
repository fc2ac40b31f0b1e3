import type { Size } from '../document/records/point'
import type { SceneNode } from '../document/records/scene-node'
import { fontKeyOf, resolveCharacterStyle } from '../fonts/node-fonts'
import { glyphAdvance, type ParsedFace, parsedFace } from '../fonts/parsed-face'

// These lengths are fractions of the font size.
const AVERAGE_CHARACTER_WIDTH = 0.6
const DEFAULT_LINE_HEIGHT = 1.4

/** `lineWidths` holds the width of each line between hard line breaks, before wrapping. */
function wrappedSize(lineWidths: number[], lineHeight: number, maxWidth = 0): Size {
  let width = 0
  let lineCount = 0
  for (const lineWidth of lineWidths) {
    const wraps = maxWidth > 0 && lineWidth > maxWidth
    width = Math.max(width, wraps ? maxWidth : Math.ceil(lineWidth))
    lineCount += wraps ? Math.ceil(lineWidth / maxWidth) : 1
  }
  return { width, height: lineCount > 1 ? Math.ceil(lineCount * lineHeight) : lineHeight }
}

function faceLineHeight(face: ParsedFace, fontSize: number): number {
  const lineGap = face.tables.os2?.sTypoLineGap ?? 0
  return Math.ceil(((face.ascender - face.descender + lineGap) * fontSize) / face.unitsPerEm)
}

function faceLineWidth(face: ParsedFace, text: string, fontSize: number): number {
  return [...text].reduce((width, character) => width + glyphAdvance(face, character, fontSize), 0)
}

/**
 * A text's size without shaping it, for when no renderer can measure it: from the advances of its
 * face if that is loaded, else from the font size alone.
 */
export function estimateTextSize(node: SceneNode, maxWidth?: number): Size {
  const style = resolveCharacterStyle(node)
  const { fontSize } = style
  const fixedLineHeight = node.lineHeight && node.lineHeight > 0 ? node.lineHeight : null
  const face = parsedFace(...fontKeyOf(style))
  const lines = node.text.split('\n')
  if (face) {
    const lineHeight = fixedLineHeight ?? faceLineHeight(face, fontSize)
    const lineWidths = lines.map((line) => faceLineWidth(face, line, fontSize))
    return wrappedSize(lineWidths, lineHeight, maxWidth)
  }
  return wrappedSize(
    lines.map((line) => Math.ceil(line.length * (fontSize * AVERAGE_CHARACTER_WIDTH))),
    fixedLineHeight ?? Math.ceil(fontSize * DEFAULT_LINE_HEIGHT),
    maxWidth,
  )
}
