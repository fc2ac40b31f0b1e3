/*
 * Defines how static images are put together: SVG markup with a size and the font faces that its
 * text needs. Posters and lettering are parts that bring their faces along, while plain strings
 * have none. Joining the parts gathers both, so the fonts reach the renderer together with the
 * markup.
 */
import { type FontFace, fontFace } from '../fonts/font-faces'
import { imageElements } from '../images/draw-image'
import type { PosterName } from '../images/image-recipe'

export interface Drawing {
  width: number
  height: number
  /** SVG elements. */
  elements: string
  faces?: FontFace[]
}

/** SVG elements alone, or with the faces that they need. */
export type Part = string | Pick<Drawing, 'elements' | 'faces'>

/**
 * Position and size in the units of the surrounding drawing.
 */
interface Place {
  x: number
  y: number
  width: number
  /** Defaults to a 3:4 ratio. */
  height?: number
}

/** A poster positioned within a drawing. */
export function poster(
  name: PosterName,
  { x, y, width, height = (width * 4) / 3 }: Place,
  { headline = '', version = 1 } = {},
): Exclude<Part, string> {
  // The image is composed at its final size, so a width of 480 gives 480 by 640. The nested svg
  // element then moves it into place and gives it its own coordinates from 0, 0.
  const image = imageElements({ poster: name, width, height, headline, version })
  return {
    elements: `<svg x="${x}" y="${y}" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${image.elements}</svg>`,
    faces: image.faces,
  }
}

/**
 * y is the baseline of the text, not its top, and x is its left edge or its middle, depending on
 * anchor.
 */
interface Lettering {
  x: number
  y: number
  size: number
  weight: number
  color: string
  anchor?: 'start' | 'middle'
}

/**
 * The content is inserted as markup, so characters such as & or < must already be escaped. The
 * face is requested in the same weight as the text.
 */
export function lettering(
  content: string,
  { x, y, size, weight, color, anchor = 'start' }: Lettering,
): Part {
  return {
    elements: `<text x="${x}" y="${y}" text-anchor="${anchor}" font-family="Noto Sans SC" font-weight="${weight}" font-size="${size}" fill="${color}">${content}</text>`,
    faces: [fontFace('Noto Sans SC', weight)],
  }
}

/**
 * The order of the parts is the painting order. Faces are collected without removing duplicates,
 * so two texts of one weight list the same face twice.
 */
export function drawing(width: number, height: number, ...parts: Part[]): Drawing {
  return {
    width,
    height,
    elements: parts.map((part) => (typeof part === 'string' ? part : part.elements)).join(''),
    faces: parts.flatMap((part) => (typeof part === 'string' ? [] : (part.faces ?? []))),
  }
}
