/*
 * Converts line heights and letter spacing to pixels, scaling relative units by the font size.
 * Automatic line heights are null in the engine, and a first baseline can supply the height when
 * the file's value is neither raw nor in pixels.
 */
import { defaultFontSize } from '../../../document/records/text-style'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiNumber } from '../../kiwi/values'

/** Null for an automatic line height, which is stored as 100 percent. */
export function lineHeightToPixels(
  lineHeight: KiwiNumber | undefined,
  fontSize = defaultFontSize,
): number | null {
  if (lineHeight?.units === 'PIXELS') return lineHeight.value
  if (isAutomatic(lineHeight)) return null
  // A line height of 150 percent at font size 16 gives 24 pixels.
  if (lineHeight?.units === 'PERCENT') return (lineHeight.value / 100) * fontSize
  return lineHeight?.units === 'RAW' ? lineHeight.value * fontSize : null
}

function isAutomatic(lineHeight: KiwiNumber | undefined): boolean {
  return !lineHeight || (lineHeight.units === 'PERCENT' && lineHeight.value === 100)
}

export function letterSpacingToPixels(
  spacing: KiwiNumber | undefined,
  fontSize = defaultFontSize,
): number {
  if (!spacing) return 0
  // Spacing of 10 percent at font size 20 gives 2 pixels. Any other unit is taken as pixels
  // already.
  return spacing.units === 'PERCENT' ? (spacing.value / 100) * fontSize : spacing.value
}

export function importLineHeight({
  lineHeight,
  fontSize,
  derivedTextData,
}: NodeChange): number | null {
  if (isAutomatic(lineHeight)) return null
  // A baseline holds the font's natural line height, not one that the user has set.
  const isExplicit = lineHeight?.units === 'RAW' || lineHeight?.units === 'PIXELS'
  const natural = derivedTextData?.baselines?.[0]?.lineHeight
  // A percentage other than 100 reaches this point too, and is computed from the font size only
  // when there is no finite baseline height.
  if (!isExplicit && natural !== undefined && Number.isFinite(natural)) return natural
  return lineHeightToPixels(lineHeight, fontSize)
}

export function toPixelNumber(value: number | null | undefined): KiwiNumber | undefined {
  return value === null || value === undefined ? undefined : { value, units: 'PIXELS' }
}
