import type { FontFamily } from '../fonts/font-faces'

/** The drawing area of a poster; the shorter side always measures 864. */
export interface PosterFrame {
  width: number
  height: number
}

export interface Poster {
  /** SVG elements of everything but the texts. */
  artwork: string
  texts: PosterText[]
}

export interface PosterText {
  content: string
  family: FontFamily
  weight: number
  size: number
  color: string
  /** The anchor point's x coordinate. */
  x: number
  /** The baseline's y coordinate. A column uses its first character's baseline. */
  y: number
  anchor?: 'start' | 'middle' | 'end'
  /** The distance between the characters of a vertical column. Absent for horizontal text. */
  columnStep?: number
}

/** Classifies the frame's aspect ratio, by which a poster chooses its layout. */
export function shapeOf({ width, height }: PosterFrame): 'tall' | 'square' | 'wide' {
  if (height > width * 1.15) return 'tall'
  return width > height * 1.15 ? 'wide' : 'square'
}

/** Lays out a poster in any frame. An empty `headlineText` keeps its default headline. */
export type ComposePoster = (frame: PosterFrame, headlineText: string, version: number) => Poster

/** Cycles through the palettes, starting with the first at version 1. */
export function colorsForVersion<Colors>(all: readonly Colors[], version: number): Colors {
  const index = (((version - 1) % all.length) + all.length) % all.length
  return all[index]!
}
