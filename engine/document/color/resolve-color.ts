import { type Color as CuloriColor, converter, toGamut } from 'culori'
import { normalizeDegrees } from '../geometry/rotation'
import { clamp } from '../records/clamp'
import {
  type Color,
  type DocumentColorSpace,
  defaultDocumentColorSpace,
  type Rgb,
} from '../records/color'
import { displayP3CssText, srgbCssText } from './css-color'
import { findFillOkhcl, findStrokeOkhcl, type HasPluginData } from './okhcl-data'

interface OklchColor {
  h: number
  c: number
  l: number
  a?: number
}

interface ColorResolutionOptions {
  /** Takes precedence over `documentColorSpace`. */
  colorSpace?: DocumentColorSpace
  documentColorSpace?: DocumentColorSpace
}

export interface ColorResolution {
  /** The color in sRGB components; those of a wide-gamut color lie outside 0 to 1. */
  color: Color
  /** The color as CSS text in the target space. */
  readonly cssColor: string
  sourceSpace: 'oklch' | 'srgb'
  targetSpace: DocumentColorSpace
  /** Whether the OKLCH source color was outside the target gamut. */
  clipped: boolean
}

// culori's inGamut has no tolerance: after a round trip through OKLCH it rejects pure red.
const GAMUT_TOLERANCE = 1e-6

const toOklch = converter('oklch')
const toRgb = converter('rgb')
const toP3 = converter('p3')

interface Gamut {
  mode: 'rgb' | 'p3'
  convert(color: CuloriColor): Rgb
  map(color: CuloriColor): CuloriColor
}

const GAMUTS: Record<DocumentColorSpace, Gamut> = {
  srgb: { mode: 'rgb', convert: toRgb, map: toGamut('rgb', 'oklch') },
  'display-p3': { mode: 'p3', convert: toP3, map: toGamut('p3', 'oklch') },
}

function isInGamut({ r, g, b }: Rgb): boolean {
  return Math.min(r, g, b) >= -GAMUT_TOLERANCE && Math.max(r, g, b) <= 1 + GAMUT_TOLERANCE
}

function clampRgb({ r, g, b }: Rgb): Rgb {
  return { r: clamp(r, 0, 1), g: clamp(g, 0, 1), b: clamp(b, 0, 1) }
}

function targetSpaceOf(options: ColorResolutionOptions): DocumentColorSpace {
  return options.colorSpace ?? options.documentColorSpace ?? defaultDocumentColorSpace()
}

function normalizeOklch({ h, c, l, a = 1 }: OklchColor): Required<OklchColor> {
  return { h: normalizeDegrees(h), c: Math.max(0, c), l: clamp(l, 0, 1), a: clamp(a, 0, 1) }
}

export function srgbToOkhcl({ r, g, b, a }: Color): Required<OklchColor> {
  const { h = 0, c, l } = toOklch({ mode: 'rgb', r, g, b })
  return normalizeOklch({ h, c, l, a })
}

/** Maps the color into the target gamut by the algorithm of CSS Color Level 4. */
export function resolveOklchColor(
  source: OklchColor,
  options: ColorResolutionOptions = {},
): ColorResolution {
  const targetSpace = targetSpaceOf(options)
  const { mode, convert, map } = GAMUTS[targetSpace]
  const { a, ...lch } = normalizeOklch(source)
  const oklch = { mode: 'oklch', ...lch } as const
  const unmapped = convert(oklch)
  const clipped = !isInGamut(unmapped)
  const mapped = clampRgb(clipped ? convert(map(oklch)) : unmapped)
  const { r, g, b } = toRgb({ mode, ...mapped })
  const color = { ...(isInGamut({ r, g, b }) ? clampRgb({ r, g, b }) : { r, g, b }), a }
  const cssColor = targetSpace === 'display-p3' ? displayP3CssText(mapped, a) : srgbCssText(color)
  return { color, cssColor, sourceSpace: 'oklch', targetSpace, clipped }
}

export function cssColorText(color: Color, options: ColorResolutionOptions = {}): string {
  if (targetSpaceOf(options) !== 'display-p3') return srgbCssText(color)
  return displayP3CssText(toP3({ mode: 'rgb', r: color.r, g: color.g, b: color.b }), color.a)
}

export function resolveSrgbColor(
  color: Color,
  options: ColorResolutionOptions = {},
): ColorResolution {
  return {
    color,
    sourceSpace: 'srgb',
    targetSpace: targetSpaceOf(options),
    clipped: false,
    // This is a getter because the renderer resolves every paint it draws and needs only `color`.
    get cssColor() {
      return cssColorText(color, options)
    },
  }
}

export function fillColorResolution(
  paint: { color: Color },
  index: number,
  node: HasPluginData,
  options?: ColorResolutionOptions,
): ColorResolution {
  const okhcl = findFillOkhcl(node, index)
  return okhcl ? resolveOklchColor(okhcl.color, options) : resolveSrgbColor(paint.color, options)
}

export function strokeColorResolution(
  stroke: { color: Color },
  index: number,
  node: HasPluginData,
  options?: ColorResolutionOptions,
): ColorResolution {
  const okhcl = findStrokeOkhcl(node, index)
  return okhcl ? resolveOklchColor(okhcl.color, options) : resolveSrgbColor(stroke.color, options)
}
