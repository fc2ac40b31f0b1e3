/*
 * Turns color declarations into classes by comparing colors in one normalized form. normalizeColor
 * lowercases a color and turns white, black and plain rgb() into hex, so "white" and "rgb(255,
 * 255, 255)" compare equal. colorName looks the result up among the keywords, the palette and then
 * the theme; mapColorDeclaration tries an alpha color only when that fails. A color without a name
 * gives undefined.
 */
import type { ResolvedConverterOptions } from '../converter-options'
import type { CssDeclaration } from '../css/declaration'
import { parseNumber } from '../css/numbers'
import { ClassPrefixes, ColorProperties } from '../tables/class-prefixes'
import { paletteColorName } from '../tables/color-palette'

const NamedColorValues = new Map([
  ['white', '#ffffff'],
  ['black', '#000000'],
  ['transparent', 'transparent'],
  ['currentcolor', 'currentcolor'],
])

const KeywordColorClasses = new Map([
  ['inherit', 'inherit'],
  ['transparent', 'transparent'],
  ['currentcolor', 'current'],
])

const RGB_WITH_COMMAS = /^rgb\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*\)$/
const RGB_WITH_SPACES = /^rgb\(\s*(\d+)\s+(\d+)\s+(\d+)\s*\)$/
const RGB_WITH_ALPHA = /^rgba?\((\s*\d+\s*,\s*\d+\s*,\s*\d+\s*),\s*([\d.]+)\s*\)$/
const OKLCH_WITH_ALPHA = /^oklch\(([^/]+)\/\s*([\d.]+)(%?)\s*\)$/

export function mapColorDeclaration(
  { property, value }: CssDeclaration,
  options: ResolvedConverterOptions,
) {
  if (!ColorProperties.has(property) || options.colorMatch === 'none') return undefined
  const name = colorName(value, options) ?? mapAlphaColor(normalizeColor(value), options)
  return name && `${ClassPrefixes.get(property)}-${name}`
}

/** The keyword, palette or theme name of a color. */
export function colorName(text: string, options: ResolvedConverterOptions): string | undefined {
  const color = normalizeColor(text)
  return KeywordColorClasses.get(color) ?? paletteColorName(color) ?? themeColorName(color, options)
}

/** A theme color with an opacity modifier, such as "black/50". */
function mapAlphaColor(color: string, options: ResolvedConverterOptions): string | undefined {
  const [, rgb, rgbAlpha] = RGB_WITH_ALPHA.exec(color) ?? []
  const [, oklch, oklchAlpha, percentSign] = OKLCH_WITH_ALPHA.exec(color) ?? []
  const alpha = parseNumber(rgbAlpha ?? oklchAlpha ?? '')
  if (alpha === undefined) return undefined
  // The color is rebuilt without its alpha so that it can match an opaque theme entry: "rgba(0, 0,
  // 0, 0.5)" is looked up as "#000000".
  const opaque = oklch ? `oklch(${oklch.trim()})` : `rgb(${rgb})`
  const name = themeColorName(normalizeColor(opaque), options)
  // A percentage is used as it is, while a fraction is scaled: "40%" and "0.4" both give 40.
  return name && `${name}/${Math.round(percentSign ? alpha : alpha * 100)}`
}

function themeColorName(normalizedColor: string, { theme }: ResolvedConverterOptions) {
  // Theme values are normalized too, so a theme may write "white" or "#ffffff". When two entries
  // share a color, the first name wins.
  return [...theme.colors].find(([, color]) => normalizeColor(color) === normalizedColor)?.[0]
}

function normalizeColor(text: string): string {
  const color = text.trim().toLowerCase()
  return NamedColorValues.get(color) ?? rgbToHex(color) ?? color
}

function rgbToHex(color: string): string | undefined {
  const channels = (RGB_WITH_COMMAS.exec(color) ?? RGB_WITH_SPACES.exec(color))?.slice(1)
  return channels && `#${channels.map(Number).map(hexByte).join('')}`
}

function hexByte(channel: number): string {
  // A channel above 255 counts as 255, and a small one is padded: 5 gives "05".
  return Math.min(channel, 255).toString(16).padStart(2, '0')
}
