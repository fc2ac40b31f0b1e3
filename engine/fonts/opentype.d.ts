/** The part of opentype.js 2 that the engine uses; the package ships no types. */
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

  export interface Font {
    unitsPerEm: number
    ascender: number
    descender: number
    tables: { os2?: { sTypoLineGap: number } }
    glyphs: { get(index: number): Glyph }
    charToGlyph(character: string): Glyph
    charToGlyphIndex(character: string): number | null
  }

  export function parse(buffer: ArrayBuffer, options?: { lowMemory?: boolean }): Font
}
