import { convertHsvToRgb, convertRgbToHsv } from 'culori/fn'
import type { Color } from '../../engine/document/records/color'
import { formatLayerColor, parseLayerColor } from '../document/layer-color'

/** The value of the color picker. */
export interface PickerColor {
  /** "#RRGGBB" in upper case. */
  color: string
  /** The opacity ranges from 0 to 1. */
  opacity: number
}

/** `h` in degrees, below 360; `s` and `v` from 0 to 1. */
export interface HsvColor {
  h: number
  s: number
  v: number
}

export const colorPresetPalette = [
  { name: 'brown', color: '#A3460B' },
  { name: 'canvas', color: '#FBFAF7' },
  { name: 'ink', color: '#211922' },
  { name: 'line', color: '#E5E2DC' },
  { name: 'muted', color: '#726B65' },
  { name: 'paper', color: '#FFFFFF' },
  { name: 'red', color: '#E63946' },
  { name: 'soft', color: '#F6F3EF' },
  { name: 'success', color: '#187A55' },
  { name: 'warning', color: '#B57700' },
  { name: '纯黑', color: '#000000' },
] as const

export function toPickerColor(color: Color): PickerColor {
  return { color: formatLayerColor(color, false), opacity: color.a }
}

export function fromPickerColor({ color, opacity }: PickerColor): Color {
  return { ...parseLayerColor(color), a: opacity }
}

/** "#RRGGBB" for a typed color of three or six digits; null for anything else. */
export function parseHexInput(input: string): string | null {
  const digits = /^#?([0-9A-F]{3}|[0-9A-F]{6})$/.exec(input.trim().toUpperCase())?.[1]
  if (!digits) return null
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
}

export function hsvToHex(h: number, s: number, v: number): string {
  return formatLayerColor({ ...convertHsvToRgb({ h, s, v }), a: 1 }, false)
}

/** Grays and black get hue 0. */
export function hexToHsv(hex: string): HsvColor {
  const { h = 0, s, v } = convertRgbToHsv(parseLayerColor(hex))
  return { h, s, v }
}
