import { rgb } from 'culori'
import { type Color, opaqueBlack } from '../../../document/records/color'

/** culori takes quadratic time on a long run of digits. */
const MAX_COLOR_LENGTH = 200

/** A CSS color in sRGB; opaque black for text that is not a color. */
export function parseColor(text: string): Color {
  // A component written as "none" is absent.
  const { r = 0, g = 0, b = 0, alpha: a = 1 } = toRgb(text.trim().toLowerCase()) ?? {}
  return [r, g, b, a].every(Number.isFinite) ? { r, g, b, a } : { ...opaqueBlack }
}

function toRgb(css: string) {
  try {
    return css.length <= MAX_COLOR_LENGTH ? rgb(css) : undefined
  } catch {
    // culori throws on some malformed color functions, such as "rgb(1px 2 3)".
    return undefined
  }
}
