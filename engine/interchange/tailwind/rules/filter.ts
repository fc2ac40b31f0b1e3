/*
 * Turns filter and backdrop-filter values into classes. A value that is exactly one call is mapped
 * directly, with two calls handled up front: opacity() for backdrops and drop-shadow() for plain
 * filters. A value with several calls is split, and its calls go one by one through
 * mapFilterFunction, which knows neither of those two.
 */
import type { CssDeclaration } from '../css/declaration'
import { parseDimension, parseNumber } from '../css/numbers'
import { parseFunctionCall } from '../css/value-syntax'
import { dropShadowClass } from './shadow'
import { ANGLE_PATTERN, angleClass } from './transform'

type FilterPrefix = '' | 'backdrop-'

const PERCENT_FILTERS = new Set([
  'brightness',
  'contrast',
  'grayscale',
  'invert',
  'saturate',
  'sepia',
])
const ANGLE = new RegExp(`^${ANGLE_PATTERN}$`)

export function mapFilterDeclaration({ property, value }: CssDeclaration) {
  if (property !== 'filter' && property !== 'backdrop-filter') return undefined
  const prefix = property === 'filter' ? '' : 'backdrop-'
  const filters = value.trim().toLowerCase()
  const call = parseFunctionCall(filters)
  // A list such as "blur(4px) sepia(1)" is not one call, so it ends up here, as does a keyword
  // such as "none", which yields no classes.
  if (!call) return multiFilterClasses(filters, prefix)
  if (call.name === 'opacity' && prefix)
    return percentFilterClass('backdrop-opacity', call.argument)
  if (call.name === 'drop-shadow' && !prefix) return dropShadowClass(call.argument)
  return mapFilterFunction(filters, prefix)
}

/** The classes of the known calls, if there are at least two. The other calls are dropped. */
function multiFilterClasses(filters: string, prefix: FilterPrefix): string[] | undefined {
  const calls: string[] = filters.match(/[a-z-]+\([^)]+\)/g) ?? []
  const classes = calls.flatMap((call) => mapFilterFunction(call, prefix) ?? [])
  return classes.length >= 2 ? classes : undefined
}

function mapFilterFunction(text: string, prefix: FilterPrefix): string | undefined {
  const call = parseFunctionCall(text)
  if (!call) return undefined
  const { name, argument } = call
  const utility = prefix + name
  // Only 8px maps to the bare class; "blur(4px)" gives "blur-[4px]".
  if (name === 'blur') return argument === '8px' ? utility : `${utility}-[${argument}]`
  if (name === 'hue-rotate' && ANGLE.test(argument)) return angleClass(utility, argument)
  return PERCENT_FILTERS.has(name) ? percentFilterClass(utility, argument) : undefined
}

function percentFilterClass(name: string, text: string): string | undefined {
  const amount = text.trim()
  const factor = parseNumber(amount)
  const percent = factor === undefined ? parseDimension(amount, '%') : factor * 100
  if (percent === undefined) return undefined
  // "0.5" and "50%" both arrive here as 50. A fractional percentage keeps the text as written:
  // "0.125" is 12.5 percent and ends in "[0.125]".
  if (!Number.isInteger(percent)) return `${name}-[${amount}]`
  // The pattern has no start anchor because the name may begin with "backdrop-". A full "sepia(1)"
  // gives "sepia", while "brightness(1)" gives "brightness-100".
  return percent === 100 && /(grayscale|invert|sepia)$/.test(name) ? name : `${name}-${percent}`
}
