/*
 * Converts colors between file and engine, and resolves a paint's bound color variable through a
 * module-wide resolver. While the resolver is null, paints keep their own color.
 */
import { type Color, opaqueBlack, type Rgb } from '../../../document/records/color'
import type { AssetReference, KiwiColor, KiwiPaint } from '../../kiwi/values'

export type ColorVariableResolver = (reference: AssetReference) => Color | undefined

let resolveColorVariable: ColorVariableResolver | null = null

/** A file import sets a resolver while it runs, so that bound paints get their variable's color. */
export function setColorVariableResolver(resolver: ColorVariableResolver | null): void {
  resolveColorVariable = resolver
}

export function importColor(color: Partial<KiwiColor> | undefined): Color {
  const { r = 0, g = 0, b = 0, a = 1 } = color ?? opaqueBlack
  return { r, g, b, a }
}

export function safeColor({ r, g, b, a = 1 }: Rgb & { a?: number }): KiwiColor {
  return { r, g, b, a }
}

export function importFigPaintColor(paint: KiwiPaint): { color: Color; opacity: number } {
  const own = importColor(paint.color)
  const alias = paint.colorVar?.value?.alias
  const bound = alias && resolveColorVariable?.(alias)
  if (!bound) return { color: own, opacity: paint.opacity ?? 1 }
  // The variable supplies the color channels, and its alpha serves as opacity if the paint has
  // none. A variable with alpha 0.5 thus gives opacity 0.5, with the paint's own alpha kept in the
  // color.
  return { color: { ...bound, a: own.a }, opacity: paint.opacity ?? bound.a }
}
