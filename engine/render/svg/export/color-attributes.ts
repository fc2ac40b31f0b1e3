import { colorToHex } from '../../../document/color/css-color'
import { cssColorText } from '../../../document/color/resolve-color'
import type { Color } from '../../../document/records/color'
import { roundTo } from '../../paths/write-path-data'
import type { ExportContext } from './export-context'
import type { Attributes } from './svg-element'

/** The color as hex without alpha in sRGB, or as a color function with alpha in display-p3. */
export function colorText({ colorSpace }: ExportContext, color: Color, opacity = 1): string {
  if (colorSpace === 'srgb') return colorToHex(color, 1)
  return cssColorText({ ...color, a: color.a * opacity }, { colorSpace })
}

/** Full opacity is the default, and is not written. */
export function opacityValue(opacity: number): number | undefined {
  return opacity < 1 ? roundTo(opacity) : undefined
}

export function solidFillAttributes(
  context: ExportContext,
  { color, opacity }: { color: Color; opacity: number },
): Attributes {
  return {
    fill: colorText(context, color, opacity),
    'fill-opacity': context.colorSpace === 'srgb' ? opacityValue(opacity) : undefined,
  }
}
