/** sRGB components from 0 to 1. */
export interface Rgb {
  r: number
  g: number
  b: number
}

export interface Color extends Rgb {
  a: number
}

export type DocumentColorSpace = 'display-p3' | 'srgb'

export function defaultDocumentColorSpace(): DocumentColorSpace {
  return 'display-p3'
}

// These are frozen: a document, a paint or the editor state keeps a copy, never the constant.
export const opaqueBlack: Readonly<Color> = Object.freeze({ r: 0, g: 0, b: 0, a: 1 })
export const transparentBlack: Readonly<Color> = Object.freeze({ r: 0, g: 0, b: 0, a: 0 })
export const defaultPageColor: Readonly<Color> = Object.freeze({ r: 0.96, g: 0.96, b: 0.96, a: 1 })
