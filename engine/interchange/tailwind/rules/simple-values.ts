/*
 * Maps declarations with short values, such as a number, a ratio, a duration, a quoted text or a
 * pair of keywords, to utility classes. The main switch picks a check by property, and what it
 * doesn't name goes on to the ratio and grid rules. A value outside the accepted form gives
 * undefined, so that a later rule can take it.
 */
import type { CssDeclaration } from '../css/declaration'
import { durationMs, isDigits, isIntegerText, parseNumber } from '../css/numbers'
import { ClassPrefixes } from '../tables/class-prefixes'
import { signedClass } from './class-syntax'
import { gridLineClass, gridRepeatClass, gridSpanClass } from './grid'

const SNAP_AXES = new Map([
  ['x', 'snap-x'],
  ['y', 'snap-y'],
  ['both', 'snap-both'],
  ['block', 'snap-y'],
  ['inline', 'snap-x'],
])

/** Maps counts, indices, ratios, grid placements and durations to their classes. */
export function mapMiscExactValue(declaration: CssDeclaration): string | undefined {
  const { property, value } = declaration
  // `columns` brings its own prefix; another property without one ends here, before the switch.
  const prefix = property === 'columns' ? 'columns' : ClassPrefixes.get(property)
  if (!prefix) return undefined
  switch (property) {
    case '-webkit-line-clamp':
    case 'line-clamp':
      return isDigits(value) || value === 'none' ? `${prefix}-${value}` : undefined
    case 'tab-size':
    case 'column-count':
    case 'columns':
    case 'stroke-width':
      return isDigits(value) ? `${prefix}-${value}` : undefined
    case 'z-index':
    case 'order':
      return isIntegerText(value) ? signedClass(prefix, value) : undefined
    case 'zoom': {
      const zoom = parseNumber(value)
      // The first test drops both a failed parse and 0; "1.5" gives the suffix "-150".
      return zoom && zoom > 0 ? `${prefix}-${zoom * 100}` : undefined
    }
    case 'flex-grow':
    case 'flex-shrink':
      if (value === '1') return prefix
      return value === '0' ? `${prefix}-0` : undefined
    case 'transition-duration':
    case 'transition-delay': {
      const milliseconds = durationMs(value)
      // Compared with undefined rather than by truthiness, so a duration of 0 keeps its class.
      return milliseconds === undefined ? undefined : `${prefix}-${milliseconds}`
    }
    default:
      // At most one of these can answer, as they accept different properties.
      return (
        aspectRatioClass(declaration) ??
        gridLineClass(declaration) ??
        gridSpanClass(declaration) ??
        gridRepeatClass(declaration)
      )
  }
}

function aspectRatioClass({ property, value }: CssDeclaration) {
  if (property !== 'aspect-ratio') return undefined
  const [, width, height] = /^(\d+)\s*\/\s*(\d+)$/.exec(value) ?? []
  if (!width) return undefined
  if (width === height) return 'aspect-square'
  // The numbers aren't reduced: "16/9" is `aspect-video`, but "32/18" is `aspect-32/18`.
  return width === '16' && height === '9' ? 'aspect-video' : `aspect-${width}/${height}`
}

export function contentClass({ property, value }: CssDeclaration) {
  if (property !== 'content') return undefined
  // The `s` flag lets the text contain line breaks, and `.+` leaves out an empty text.
  const text = /^['"](.+)['"]$/s.exec(value)?.[1]
  return text && `content-['${text.replaceAll("'", "\\'")}']`
}

export function opacityClass({ property, value }: CssDeclaration) {
  const opacity = property === 'opacity' ? parseNumber(value) : undefined
  if (opacity === undefined || opacity < 0 || opacity > 1) return undefined
  // 0.5 gives `opacity-50`; 0.125 is 12.5 percent and gives undefined.
  return Number.isInteger(opacity * 100) ? `opacity-${opacity * 100}` : undefined
}

export function mapScrollSnapType({ property, value }: CssDeclaration) {
  if (property !== 'scroll-snap-type') return undefined
  const pair = value.trim().toLowerCase()
  // A lone "x" doesn't match the pattern, so no axis is found; whenever one is, the strictness is
  // set too.
  const [, axis = '', strictness] = /^(\w+)\s+(mandatory|proximity)$/.exec(pair) ?? []
  const axisClass = SNAP_AXES.get(axis)
  return axisClass ? [axisClass, `snap-${strictness}`] : undefined
}
