/*
 * Converts lengths and border widths to utility classes. A length becomes a token of the spacing
 * scale, which is then joined to the property's prefix; a border width is looked up in a fixed
 * list. Values without a class give undefined.
 */
import type { ResolvedConverterOptions } from '../converter-options'
import type { CssDeclaration } from '../css/declaration'
import { parsePxAsRem, parseRem } from '../css/numbers'
import {
  BorderWidthProperties,
  ClassPrefixes,
  LengthProperties,
  UnscaledLengthProperties,
} from '../tables/class-prefixes'
import { signedClass } from './class-syntax'

const REM_PER_STEP = 0.25
const STEP_TOLERANCE = 1e-6

const BORDER_WIDTH_SUFFIXES = new Map([
  ['0', '-0'],
  ['0px', '-0'],
  ['1px', ''],
  ['2px', '-2'],
  ['4px', '-4'],
  ['8px', '-8'],
])

export function lengthClass(
  { property, value }: CssDeclaration,
  options: ResolvedConverterOptions,
) {
  if (!LengthProperties.has(property) || UnscaledLengthProperties.has(property)) return undefined
  const token = spacingScaleToken(value, options)
  return token && signedClass(ClassPrefixes.get(property)!, token)
}

export function mapBorderWidth({ property, value }: CssDeclaration) {
  if (!BorderWidthProperties.has(property)) return undefined
  const suffix = BORDER_WIDTH_SUFFIXES.get(value.trim().toLowerCase())
  // The suffix of "1px" is empty, so a truthiness test here would lose it.
  return suffix === undefined ? undefined : ClassPrefixes.get(property) + suffix
}

/** A length on Tailwind's spacing scale: "16px" is "4", "-1rem" is "-4" and "1px" is "px". */
export function spacingScaleToken(
  text: string,
  { numericMultipliers }: ResolvedConverterOptions,
): string | undefined {
  const length = text.trim().toLowerCase()
  if (length === '0' || length === '-0') return '0'
  // Taken out first, as 1px is a quarter of a step and would otherwise come out as "0.25" under
  // 'all'.
  if (length === '1px' || length === '-1px') return length.replace('1', '')
  const rem = parseRem(length) ?? parsePxAsRem(length)
  if (rem === undefined) return undefined

  const steps = rem / REM_PER_STEP
  const resolution = numericMultipliers === 'all' ? 0.25 : 1
  // 0.3125rem is 1.25 steps: with 'all' that is "1.25", else the nearest step is 1 and the result
  // undefined.
  const nearest = Math.round(steps / resolution) * resolution
  return Math.abs(steps - nearest) <= STEP_TOLERANCE ? String(nearest) : undefined
}
