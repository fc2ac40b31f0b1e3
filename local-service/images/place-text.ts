/*
 * Converts a poster's text from frame units to image pixels and writes it as SVG. placeText
 * measures the text and resolves its anchor to a left edge, so textElement can draw from the
 * stored baseline without measuring again. Both split a column into the same characters, which
 * keeps the reported box in line with what is drawn.
 */
import type { FontFamily } from '../fonts/font-faces'
import { measureText } from './measure-text'
import type { PosterText } from './poster'

/** A text's final layout in the image, in pixels. */
export interface DrawnText {
  content: string
  family: FontFamily
  weight: number
  size: number
  color: string
  direction: 'horizontal' | 'vertical'
  /** Distance from one line, or one character of a column, to the next. */
  lineHeight: number
  /** Left end of the first baseline. */
  baseline: { x: number; y: number }
  /** The box that the text's own lines fill. */
  x: number
  y: number
  width: number
  height: number
}

export function placeText(text: PosterText, scale: number): DrawnText {
  // The size is rounded before the widths are multiplied by it, so the box matches the size that
  // is drawn.
  const size = Math.round(text.size * scale)
  const lines = text.columnStep ? [...text.content] : [text.content]
  const measures = lines.map((line) => measureText(text.family, text.weight, line))
  // Ascent and descent belong to the font, so the first line's values hold for all. A column needs
  // at least one character here.
  const { ascent, descent } = measures[0]!
  const width = Math.max(...measures.map((measure) => measure.width)) * size
  const lineHeight = text.columnStep
    ? Math.round(text.columnStep * scale)
    : (ascent + descent) * size
  // A centered text at x 400 that is 100 wide starts at 350.
  const x = text.x * scale - width * { start: 0, middle: 0.5, end: 1 }[text.anchor ?? 'start']
  const baseline = { x, y: text.y * scale }
  return {
    content: text.content,
    family: text.family,
    weight: text.weight,
    size,
    color: text.color,
    direction: text.columnStep ? 'vertical' : 'horizontal',
    lineHeight,
    baseline,
    x,
    y: baseline.y - ascent * size,
    width,
    height: (ascent + descent) * size + (lines.length - 1) * lineHeight,
  }
}

export function textElement(text: DrawnText): string {
  const lines = text.direction === 'vertical' ? [...text.content] : [text.content]
  return lines
    .map((line, index) => {
      const y = text.baseline.y + index * text.lineHeight
      return `<text x="${text.baseline.x}" y="${y}" font-family="${text.family}" font-weight="${text.weight}" font-size="${text.size}" fill="${text.color}">${escapeText(line)}</text>`
    })
    .join('')
}

function escapeText(text: string): string {
  // The ampersand must be replaced first, or the one in "&lt;" would be escaped again.
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
