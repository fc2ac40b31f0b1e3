/*
 * Converts between font style names and numeric weights, and trims family names. Parsing reduces a
 * name to a bare lowercase key, then looks for a weight number and after that for a known word.
 * The way back rounds a weight to the nearest hundred and shares one name table between two
 * spellings.
 */
import { defaultFontWeight } from '../records/text-style'

const NAME_BY_WEIGHT: Readonly<Record<number, string>> = {
  100: 'Thin',
  200: 'Extra Light',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semi Bold',
  700: 'Bold',
  800: 'Extra Bold',
  900: 'Black',
}

/**
 * Keys must be lowercase without separators, as the parser builds them. Being a Map, it doesn't
 * find inherited names such as "constructor".
 */
const WEIGHT_BY_WORD = new Map(
  Object.entries({
    thin: 100,
    hairline: 100,
    extrathin: 100,
    ultrathin: 100,
    extralight: 200,
    ultralight: 200,
    light: 300,
    regular: 400,
    normal: 400,
    book: 400,
    roman: 400,
    plain: 400,
    medium: 500,
    semibold: 600,
    demibold: 600,
    bold: 700,
    extrabold: 800,
    ultrabold: 800,
    black: 900,
    heavy: 900,
  }),
)

const SLANT = /italic|oblique/i
/**
 * The lookarounds reject digits within a longer number, such as the 300 in 1300.
 */
const WEIGHT_NUMBER = /(?<!\d)[1-9]00(?!\d)/

function weightName(weight: number): string {
  // Weights that round outside 100 to 900 fall back to "Regular".
  return NAME_BY_WEIGHT[Math.round(weight / 100) * 100] ?? 'Regular'
}

/** The style name by which fonts are loaded, such as "SemiBold Italic". */
export function styleNameForWeight(weight: number, italic = false): string {
  return weightName(weight).replaceAll(' ', '') + (italic ? ' Italic' : '')
}

/** The style name as .fig files spell it, such as "Semi Bold Italic". */
export function figmaStyleName(weight: number, italic = false): string {
  return weightName(weight) + (italic ? ' Italic' : '')
}

export function parseFontStyleName(style?: string | null): { weight: number; italic: boolean } {
  const name = (style ?? '').toLowerCase()
  // "Semi-Bold Oblique" loses its slant, then its separators, and becomes "semibold".
  const key = name.replace(SLANT, '').replace(/[^a-z0-9]+/g, '')
  const number = WEIGHT_NUMBER.exec(key)?.[0]
  // A number takes precedence over words, and the whole key must match a word.
  return {
    weight: number ? Number(number) : (WEIGHT_BY_WORD.get(key) ?? defaultFontWeight),
    italic: SLANT.test(name),
  }
}

export function weightFromStyleName(style: string): number {
  return parseFontStyleName(style).weight
}

/** Strips a trailing " Variable" or optical size: "Roboto 12pt" becomes "Roboto". */
export function normalizeFamilyName(family: string): string {
  // The unit is required, so "Variable Sans 3" keeps its number.
  return family.replace(/\s+(?:variable|\d+(?:pt|px|em))$/i, '')
}
