/** The part of opentype.js 2 that we use; the package ships no types. */
declare module 'opentype.js' {
  export type PathCommand =
    | { type: 'M' | 'L'; x: number; y: number }
    | { type: 'Q'; x1: number; y1: number; x: number; y: number }
    | { type: 'C'; x1: number; y1: number; x2: number; y2: number; x: number; y: number }
    | { type: 'Z' }

  export interface Glyph {
    advanceWidth?: number
    getPath(
      x: number,
      y: number,
      fontSize: number,
      options: { variation?: Record<string, number>; drawLayers?: boolean; drawSVG?: boolean },
      font: Font,
    ): { commands: PathCommand[] }
  }

  /** Texts by language tag. */
  export type LocalizedName = Record<string, string>

  export interface NamedInstance {
    name?: LocalizedName
    /** An empty string when the instance record says that it has none. */
    postScriptName?: LocalizedName | ''
    coordinates: Record<string, number>
  }

  export interface Font {
    unitsPerEm: number
    ascender: number
    descender: number
    /** The names by platform, then by the name ID's label, or by the ID if it has no label. */
    names: Partial<Record<'windows' | 'macintosh' | 'unicode', Record<string, LocalizedName>>>
    tables: {
      os2?: { sTypoLineGap: number; usWeightClass: number }
      fvar?: { instances: NamedInstance[] }
    }
    glyphs: { get(index: number): Glyph }
    charToGlyph(character: string): Glyph
    charToGlyphIndex(character: string): number | null
  }

  export function parse(buffer: ArrayBuffer, options?: { lowMemory?: boolean }): Font
}
