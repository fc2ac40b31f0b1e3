import { readFileSync } from 'node:fs'
import { create, type Font } from 'fontkit'
import { type FontFamily, fontFace } from '../fonts/font-faces'

export interface TextMeasure {
  /** All lengths are in em. */
  width: number
  ascent: number
  descent: number
}

// Font files never change while the service runs, and opening one takes a while.
const openFonts = new Map<string, Font>()

export function measureText(family: FontFamily, weight: number, text: string): TextMeasure {
  const font = openFont(fontFace(family, weight).file)
  return {
    width: font.layout(text).advanceWidth / font.unitsPerEm,
    ascent: font.ascent / font.unitsPerEm,
    descent: -font.descent / font.unitsPerEm,
  }
}

function openFont(file: string): Font {
  const known = openFonts.get(file)
  if (known) return known
  const font = create(readFileSync(file)) as Font
  openFonts.set(file, font)
  return font
}
