import type { GlyphRun, Paragraph, ShapedLine } from 'canvaskit-wasm'
import { deleteAll } from '../../library/deletion'

/** Maps a UTF-8 offset, as glyph runs report them, to the UTF-16 offset of the same character. */
type OffsetConverter = (utf8Offset: number) => number

export const MISSING_GLYPH = 0
/** Joiners, variation selectors and the like, which no font needs a glyph for. */
const INVISIBLE = /[\p{Cc}\p{Default_Ignorable_Code_Point}]/u

/** Runs `read` on the paragraph's glyph runs, then deletes the typeface handle that each holds. */
export function withShapedLines<R>(paragraph: Paragraph, read: (lines: ShapedLine[]) => R): R {
  const lines = paragraph.getShapedLines()
  try {
    return read(lines)
  } finally {
    deleteAll(glyphRunsOf(lines).map((run) => run.typeface))
  }
}

export function glyphRunsOf(lines: readonly ShapedLine[]): GlyphRun[] {
  return lines.flatMap((line) => line.runs)
}

export function createOffsetConverter(text: string): OffsetConverter {
  const utf16Offsets: number[] = []
  let offset = 0
  for (const character of text) {
    for (let bytes = utf8Length(character); bytes > 0; bytes--) utf16Offsets.push(offset)
    offset += character.length
  }
  return (utf8Offset) => utf16Offsets[utf8Offset] ?? text.length
}

/** The code point at a UTF-16 offset, or the empty string past the end. */
export function characterAt(text: string, offset: number): string {
  const codePoint = text.codePointAt(offset)
  return codePoint === undefined ? '' : String.fromCodePoint(codePoint)
}

/** The distinct characters of the paragraph's text that no face has a glyph for. */
export function missingGlyphCharacters(text: string, lines: readonly ShapedLine[]): string[] {
  const runs = glyphRunsOf(lines).filter((run) => run.glyphs.includes(MISSING_GLYPH))
  if (runs.length === 0) return []
  const toUtf16 = createOffsetConverter(text)
  const characters = runs.flatMap(({ glyphs, offsets }) =>
    [...offsets]
      .filter((_, index) => glyphs[index] === MISSING_GLYPH)
      .map((offset) => characterAt(text, toUtf16(offset))),
  )
  return [...new Set(characters)].filter((character) => character && !INVISIBLE.test(character))
}

function utf8Length(character: string): number {
  if (character.length > 1) return 4
  const codeUnit = character.charCodeAt(0)
  if (codeUnit < 0x80) return 1
  return codeUnit < 0x800 ? 2 : 3
}
