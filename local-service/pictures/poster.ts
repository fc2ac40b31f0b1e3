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
  colour: string
  /** Where the text starts, its middle or its end, as `anchor` says. */
  x: number
  /** Baseline, in a column that of the first character. */
  y: number
  anchor?: 'start' | 'middle' | 'end'
  /** Set for a column of characters: the distance from one to the next. */
  columnStep?: number
}

/** Posters arrange their parts in one of three ways. */
export function shapeOf({ width, height }: PosterFrame): 'tall' | 'square' | 'wide' {
  if (height > width * 1.15) return 'tall'
  return width > height * 1.15 ? 'wide' : 'square'
}

/** Draws one poster into any frame; empty words keep the poster's own headline. */
export type ComposePoster = (frame: PosterFrame, words: string, version: number) => Poster

/** Version 1 wears the first colours; every next version the following ones. */
export function coloursOfVersion<Colours>(all: readonly Colours[], version: number): Colours {
  const index = (((version - 1) % all.length) + all.length) % all.length
  return all[index]!
}
