/*
 * Converts the `transform` property and the single rotate, scale, translate and skew properties to
 * utility classes. For `transform`, a table of rules searches the value for function calls and
 * hands the captured argument to a converter; the single properties go to the same converters.
 * Lengths go through the spacing scale, so they depend on the options, while angles and factors
 * don't. The converters return undefined for what they can't express.
 */
import type { ResolvedConverterOptions } from '../converter-options'
import type { CssDeclaration } from '../css/declaration'
import { parseDimension, parseNumber } from '../css/numbers'
import { signedClass } from './class-syntax'
import { spacingScaleToken } from './length'

/**
 * A digit is needed before the point, so ".5" isn't matched as the argument of a function call.
 */
const FACTOR_PATTERN = String.raw`-?\d+(?:\.\d+)?`
export const ANGLE_PATTERN = `${FACTOR_PATTERN}deg`

interface TransformFunctionRule {
  /** Finds the call and captures its argument. */
  call: RegExp
  toClass(argument: string, options: ResolvedConverterOptions): string | undefined
}

/**
 * The classes come out in this order, whatever the order of the calls in the value.
 */
const TransformFunctionRules: readonly TransformFunctionRule[] = [
  ...functionRules(['rotate', 'rotate-x', 'rotate-y', 'rotate-z'], ANGLE_PATTERN, angleClass),
  ...functionRules(['scale', 'scale-x', 'scale-y', 'scale-z'], FACTOR_PATTERN, (prefix, factor) =>
    scaleClass(factor, prefix),
  ),
  ...functionRules(['translate-x', 'translate-y', 'translate-z'], '[^)]+', translateClass),
  ...functionRules(['skew-x', 'skew-y'], ANGLE_PATTERN, angleClass),
]

/** Each function is named like its class prefix: `rotateX()` and "rotate-x". */
function functionRules(
  prefixes: readonly string[],
  argumentPattern: string,
  toClass: typeof translateClass,
): TransformFunctionRule[] {
  // 'rotate-x' becomes "rotatex(", which the `i` flag matches to "rotateX("; the bracket keeps
  // plain `rotate` from matching that call.
  return prefixes.map((prefix) => ({
    call: new RegExp(String.raw`${prefix.replace('-', '')}\((${argumentPattern})\)`, 'i'),
    toClass: (argument, options) => toClass(prefix, argument, options),
  }))
}

export function mapTransformDeclaration(
  { property, value }: CssDeclaration,
  options: ResolvedConverterOptions,
): string | string[] | undefined {
  if (property === 'transform') return transformClasses(value, options)
  if (property === 'rotate') return rotateClass(value)
  if (property === 'translate') return translatePairClass(value, options)
  // The property name doubles as the class prefix here and in the next two tests.
  if (/^translate-[xyz]$/.test(property)) return translateClass(property, value, options)
  if (/^scale(-[xyz])?$/.test(property)) return scaleClass(value, property)
  return /^skew(-[xy])?$/.test(property) ? angleClass(property, value) : undefined
}

/** The classes of the known single-argument functions. The other functions are dropped. */
function transformClasses(value: string, options: ResolvedConverterOptions): string[] | undefined {
  const classes = TransformFunctionRules.flatMap(({ call, toClass }) => {
    // Without a `g` flag only the first call of a function is found; a repeated one adds nothing.
    const argument = call.exec(value)?.[1]
    return (argument && toClass(argument, options)) ?? []
  })
  return classes.length > 0 ? classes : undefined
}

export function angleClass(prefix: string, angle: string): string | undefined {
  const degrees = parseDimension(angle.trim().toLowerCase(), 'deg')
  if (degrees === undefined) return undefined
  if (Number.isInteger(degrees)) return signedClass(prefix, degrees)
  // The sign moves in front: "-12.5deg" on `rotate` gives `-rotate-[12.5deg]`.
  return `${degrees < 0 ? '-' : ''}${prefix}-[${Math.abs(degrees)}deg]`
}

function rotateClass(angle: string): string | undefined {
  return angleClass('rotate', angle)
}

function scaleClass(text: string, prefix = 'scale'): string | undefined {
  const factor = parseNumber(text)
  if (factor === undefined) return undefined
  const percent = factor * 100
  // 1.5 is 150 percent, a whole number; 1.125 is 112.5 and keeps its own text, as in
  // `scale-[1.125]`.
  return Number.isInteger(percent) ? signedClass(prefix, percent) : `${prefix}-[${text.trim()}]`
}

function translateClass(prefix: string, length: string, options: ResolvedConverterOptions) {
  const token = spacingScaleToken(length, options)
  return token && signedClass(prefix, token)
}

function translatePairClass(value: string, options: ResolvedConverterOptions) {
  const [x = '', y = x] = value.trim().split(/\s+/)
  return x === y ? translateClass('translate', x, options) : undefined
}
