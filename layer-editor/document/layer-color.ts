import { clamp } from '../../engine/document/records/clamp'
import { type Color, transparentBlack } from '../../engine/document/records/color'
import type { FillPaint } from '../../engine/document/records/paint'

const LAYER_COLOR = /^#[0-9a-f]{6}(?:[0-9a-f]{2})?$/i
const MIN_OPAQUE_ALPHA = 0.999

/** Parses "#RRGGBB" or "#RRGGBBAA". Absent is black; null or malformed is the fallback. */
export function parseLayerColor(text: string | null = '#000000', fallback = '#000000'): Color {
  const hex = text !== null && LAYER_COLOR.test(text) ? text : fallback
  const channel = (offset: number) =>
    Number.parseInt(hex.slice(offset, offset + 2) || 'FF', 16) / 255
  return { r: channel(1), g: channel(3), b: channel(5), a: channel(7) }
}

export function formatLayerColor(color: Color | undefined, withAlpha: boolean): string {
  const { r, g, b, a } = color ?? transparentBlack
  const pairs = (withAlpha ? [r, g, b, a] : [r, g, b]).map((channel) =>
    Math.round(clamp(channel, 0, 1) * 255)
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${pairs.join('').toUpperCase()}`
}

/** Like `formatLayerColor`, with the alpha pair only for a translucent color. */
export function formatLayerFill(color: Color | undefined): string {
  return formatLayerColor(color, color !== undefined && color.a < MIN_OPAQUE_ALPHA)
}

/** A solid fill with the color's alpha as `opacity`: the renderer ignores `color.a` of fills. */
export function colorFill(color: Color): FillPaint {
  return { type: 'SOLID', color: { ...color, a: 1 }, opacity: color.a, visible: true }
}

/** The color of a fill or stroke, with its opacity folded into alpha. */
export function paintColor({ color, opacity }: Pick<FillPaint, 'color' | 'opacity'>): Color {
  return { ...color, a: color.a * opacity }
}
