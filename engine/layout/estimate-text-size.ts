import type { Size } from '../document/records/point'
import type { SceneNode } from '../document/records/scene-node'
import { defaultFontSize } from '../document/records/text-style'

// Fractions of the font size.
const AVERAGE_CHARACTER_WIDTH = 0.6
const DEFAULT_LINE_HEIGHT = 1.4

function wrappedSize(lineWidth: number, lineHeight: number, maxWidth = 0): Size {
  if (maxWidth <= 0 || lineWidth <= maxWidth)
    return { width: Math.ceil(lineWidth), height: lineHeight }
  return { width: maxWidth, height: Math.ceil(Math.ceil(lineWidth / maxWidth) * lineHeight) }
}

/** A text's size without shaping it, for when no renderer can measure it. */
export function estimateTextSize(node: SceneNode, maxWidth?: number): Size {
  const fontSize = node.fontSize || defaultFontSize
  const fixedLineHeight = node.lineHeight && node.lineHeight > 0 ? node.lineHeight : null
  return wrappedSize(
    Math.ceil(node.text.length * (fontSize * AVERAGE_CHARACTER_WIDTH)),
    fixedLineHeight ?? Math.ceil(fontSize * DEFAULT_LINE_HEIGHT),
    maxWidth,
  )
}
