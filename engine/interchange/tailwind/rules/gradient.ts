/*
 * Turns a linear-gradient() with a direction and two or three color stops into one direction class
 * and one class for each stop. An unknown direction or another number of stops gives undefined for
 * the whole gradient, but a color without a name is still written as an arbitrary value.
 */
import type { ResolvedConverterOptions } from '../converter-options'
import type { CssDeclaration } from '../css/declaration'
import {
  parseFunctionCall,
  splitTopLevelCommas,
  splitValueTokens,
  topLevelCommaIndex,
} from '../css/value-syntax'
import { arbitraryValueClass } from './class-syntax'
import { colorName } from './color'

const GradientDirections = new Map([
  ['to right', 'bg-linear-to-r'],
  ['to left', 'bg-linear-to-l'],
  ['to top', 'bg-linear-to-t'],
  ['to bottom', 'bg-linear-to-b'],
  ['to top right', 'bg-linear-to-tr'],
  ['to top left', 'bg-linear-to-tl'],
  ['to bottom right', 'bg-linear-to-br'],
  ['to bottom left', 'bg-linear-to-bl'],
])

const STOP_PREFIXES_BY_COUNT = new Map([
  [2, ['from', 'to']],
  [3, ['from', 'via', 'to']],
])

export function mapLinearGradient(
  { property, value }: CssDeclaration,
  options: ResolvedConverterOptions,
): string[] | undefined {
  if (property !== 'background-image' && property !== 'background') return undefined
  const call = parseFunctionCall(value.trim())
  if (call?.name !== 'linear-gradient') return undefined
  // Commas inside a color such as "rgb(0, 0, 0)" are skipped, so a first color is never cut in
  // half. With "red, blue" the part before the comma is "red", which is no direction, so nothing
  // is converted.
  const comma = topLevelCommaIndex(call.argument)
  if (comma < 0) return undefined

  const direction = directionClass(call.argument.slice(0, comma).trim())
  const stops = splitTopLevelCommas(call.argument.slice(comma + 1))
  const prefixes = STOP_PREFIXES_BY_COUNT.get(stops.length)
  if (!direction || !prefixes) return undefined
  // The prefixes were chosen by the number of stops, so each index has one.
  return [
    direction,
    ...stops.map((stop, index) => gradientStopClass(stop, prefixes[index]!, options)),
  ]
}

function directionClass(direction: string): string | undefined {
  // "45deg" gives "bg-linear-45"; a negative or fractional angle is not matched.
  const degrees = /^(\d+)deg$/.exec(direction)?.[1]
  return degrees ? `bg-linear-${degrees}` : GradientDirections.get(direction)
}

/** Keeps the stop's color and drops its position. */
function gradientStopClass(
  stop: string,
  prefix: string,
  options: ResolvedConverterOptions,
): string {
  const [color = stop] = splitValueTokens(stop)
  const name = colorName(color, options)
  return name ? `${prefix}-${name}` : arbitraryValueClass(prefix, color)
}
