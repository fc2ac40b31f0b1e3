import type { Size } from '../document/records/point'
import type { SceneNode } from '../document/records/scene-node'
import { fontKeyOf, resolveCharacterStyle } from '../fonts/node-fonts'
import { glyphAdvance, type ParsedFace, parsedFace } from '../fonts/parsed-face'

// Fractions of the font size.
const AVERAGE_CHARACTER_WIDTH = 0.6
const DEFAULT_LINE_HEIGHT = 1.4

function wrappedSize(lineWidth: number, lineHeight: number, maxWidth = 0): Size {
  if (maxWidth <= 0 || lineWidth <= maxWidth)
    return { width: Math.ceil(lineWidth), height: lineHeight }
  return { width: maxWidth, height: Math.ceil(Math.ceil(lineWidth / maxWidth) * lineHeight) }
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
  if (face) {
    const lineHeight = fixedLineHeight ?? faceLineHeight(face, fontSize)
    return wrappedSize(faceLineWidth(face, node.text, fontSize), lineHeight, maxWidth)
  }
  return wrappedSize(
    Math.ceil(node.text.length * (fontSize * AVERAGE_CHARACTER_WIDTH)),
    fixedLineHeight ?? Math.ceil(fontSize * DEFAULT_LINE_HEIGHT),
    maxWidth,
  )
}
