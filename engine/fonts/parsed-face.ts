import { type Font, type PathCommand, parse } from 'opentype.js'
import { type FaceData, toArrayBuffer } from './face'
import { fontManager } from './font-manager'

export type ParsedFace = Font

/** A step of a glyph outline. The origin is on the baseline and y grows downward. */
export type OutlineCommand = PathCommand

/** One character set in a face. */
export interface GlyphRun {
  commands: OutlineCommand[]
  /** The pen position before the glyph. */
  x: number
  advance: number
}

type GlyphCoverage = 'has' | 'missing' | 'unknown'

const parsedFaces = new WeakMap<FaceData, ParsedFace | null>()

/** Parses a font file on first use. Null for formats that the parser cannot read, such as WOFF2. */
export function parseFace(data: FaceData): ParsedFace | null {
  let face = parsedFaces.get(data)
  if (face === undefined) {
    face = tryParse(data)
    parsedFaces.set(data, face)
  }
  return face
}

/** The loaded face of exactly this family and style, parsed. */
export function parsedFace(family: string, style: string): ParsedFace | null {
  const data = fontManager.loadedData(family, style)
  return data && parseFace(data)
}

export function glyphCoverage(family: string, style: string, character: string): GlyphCoverage {
  const face = parsedFace(family, style)
  if (!face) return 'unknown'
  return face.charToGlyphIndex(character) ? 'has' : 'missing'
}

export function hasGlyph(family: string, style: string, character: string): boolean {
  return glyphCoverage(family, style, character) === 'has'
}

/**
 * One unshaped glyph for each code point: no kerning, no ligatures. A character that the face lacks,
 * such as a line feed, has no outline.
 */
export function glyphOutlineRuns(
  family: string,
  style: string,
  text: string,
  fontSize: number,
): GlyphRun[] | null {
  const face = parsedFace(family, style)
  if (!face) return null
  let pen = 0
  return [...text].map((character) => {
    const glyphId = face.charToGlyphIndex(character)
    const commands = (glyphId && glyphOutline(face, glyphId, fontSize)) || []
    const run = { commands, x: pen, advance: glyphAdvance(face, character, fontSize) }
    pen += run.advance
    return run
  })
}

export function glyphAdvance(face: ParsedFace, character: string, fontSize: number): number {
  return ((face.charToGlyph(character).advanceWidth ?? 0) * fontSize) / face.unitsPerEm
}

/**
 * The glyph's contours, each one closed, or null if its data is corrupt. `variation` holds axis
 * values for a variable font.
 */
export function glyphOutline(
  face: ParsedFace,
  glyphId: number,
  fontSize: number,
  variation?: Record<string, number>,
): OutlineCommand[] | null {
  try {
    const options = { variation, drawLayers: false, drawSVG: false }
    return closeContours(face.glyphs.get(glyphId).getPath(0, 0, fontSize, options, face).commands)
  } catch {
    // Glyphs are parsed on first use, in the middle of a frame that must not fail for one of them.
    return null
  }
}

/** The parser leaves contours open, and a stroke would show the gap. */
function closeContours(commands: readonly OutlineCommand[]): OutlineCommand[] {
  return commands.flatMap((command, index): OutlineCommand[] => {
    const next = commands[index + 1]
    const endsContour = command.type !== 'Z' && (!next || next.type === 'M')
    return endsContour ? [command, { type: 'Z' }] : [command]
  })
}

function tryParse(data: FaceData): ParsedFace | null {
  try {
    return parse(toArrayBuffer(data), { lowMemory: true })
  } catch {
    // The graphics library may still draw the face; only outlines and coverage are unavailable.
    return null
  }
}
