import type { Size } from './spaces'

/** An empty note is sized to fit this placeholder. */
export const NOTE_PLACEHOLDER = '输入批注'
export const NOTE_LINE_HEIGHT = 1.5
/** A light outline, in em, keeps the red text readable on a red image. */
export const NOTE_OUTLINE = 0.2
/** The padding inside a note's box. */
export const NOTE_PADDING = 8
export const NOTE_SIDE_PADDING = 9
/** The distance from an arrow's start down to its note, in image pixels. */
export const NOTE_GAP = 12

/** The on-screen font size of notes, at any zoom. */
const NOTE_SCREEN_PIXELS = 14

interface NoteBox extends Size {
  readonly fontSize: number
  readonly lines: readonly string[]
}

/** Breaks a note into lines and measures its box, in image pixels. */
export function noteBoxLayout(text: string, image: Size): NoteBox {
  const fontSize = Math.max(14, 0.025 * Math.min(image.width, image.height))
  const paragraphs = text.split('\n')
  const widest = Math.max(...(text === '' ? [NOTE_PLACEHOLDER] : paragraphs).map(textUnits))
  const width = Math.min(
    0.6 * image.width,
    18 * fontSize,
    Math.max(4, widest) * fontSize + 20 + 0.2 * fontSize,
  )
  const lines = paragraphs.flatMap((line) =>
    breakLine(line, (width - 2 * NOTE_SIDE_PADDING) / fontSize),
  )
  const height = lines.length * NOTE_LINE_HEIGHT * fontSize + 2 * NOTE_PADDING
  return { fontSize, width, height, lines }
}

/** The scale from a note's laid-out box to its size in the viewport. */
export function noteScreenScale(box: NoteBox): number {
  return NOTE_SCREEN_PIXELS / box.fontSize
}

function breakLine(line: string, capacity: number): string[] {
  const pieces: string[] = []
  let piece = ''
  let units = 0
  for (const character of line) {
    const weight = textUnits(character)
    if (piece !== '' && units + weight > capacity) {
      pieces.push(piece)
      piece = ''
      units = 0
    }
    piece += character
    units += weight
  }
  return [...pieces, piece]
}

/** The text's width in full-width characters. */
function textUnits(text: string): number {
  let units = 0
  for (const character of text) units += character <= '\u007f' ? 0.62 : 1
  return units
}
