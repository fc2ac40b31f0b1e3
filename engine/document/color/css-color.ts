/*
 * Formats color components as hex or CSS text. The sRGB forms clamp each channel and turn it into
 * a byte, while the display-p3 form keeps fractions and doesn't clamp.
 */
import { clamp } from '../records/clamp'
import type { Color, Rgb } from '../records/color'

function toByte(component: number): number {
  return Math.round(clamp(component, 0, 1) * 255)
}

function rounded(value: number, decimals: number): number {
  // Converting back to a number drops trailing zeros, so 0.5 prints as "0.5" and not "0.500".
  return Number(value.toFixed(decimals))
}

function rgbText(color: Color, separator: string): string {
  const channels = [color.r, color.g, color.b].map(toByte)
  const alpha = rounded(clamp(color.a, 0, 1), 3)
  return alpha < 1
    ? `rgba(${[...channels, alpha].join(separator)})`
    : `rgb(${channels.join(separator)})`
}

/** "#RRGGBB", or "#RRGGBBAA" when the alpha is below 1. */
export function colorToHex(color: Rgb & { a?: number }, alpha = color.a ?? 1): string {
  // The alpha is compared before rounding, unlike in `rgbText`: 0.999 still yields eight digits,
  // ending in FF.
  const components = alpha < 1 ? [color.r, color.g, color.b, alpha] : [color.r, color.g, color.b]
  const digits = components.map((component) => toByte(component).toString(16).padStart(2, '0'))
  return `#${digits.join('').toUpperCase()}`
}

/** "rgb(255,0,0)" or "rgba(255,0,0,0.5)": without spaces, so that it fits into a class name. */
export function toCssRgb(color: Color): string {
  return rgbText(color, ',')
}

/** "rgb(255, 0, 0)" or "rgba(255, 0, 0, 0.5)". */
export function srgbCssText(color: Color): string {
  return rgbText(color, ', ')
}

/** "color(display-p3 1 0 0 / 0.5)", from display-p3 components. */
export function displayP3CssText({ r, g, b }: Rgb, alpha: number): string {
  // The components must already be in display-p3; nothing is converted here.
  const components = [r, g, b].map((component) => rounded(component, 6)).join(' ')
  return `color(display-p3 ${components}${alpha < 1 ? ` / ${rounded(alpha, 3)}` : ''})`
}
