/*
 * Runs the whole conversion from CSS input to Tailwind classes. Input is normalized to
 * declarations, shorthands are expanded to longhands, and the rules map them one by one, with
 * failures collected separately. The classes are then compressed and ordered, and the text, the
 * list and the split by kind all derive from that one ordered result.
 */
import { compressConvertedClasses } from './compress-classes'
import type { ConvertedClass } from './converted-class'
import { resolveConverterOptions, type TailwindConverterOptions } from './converter-options'
import type { CssDeclaration } from './css/declaration'
import { expandShorthands } from './css/expand-shorthands'
import { type CssInput, normalizeDeclarations } from './css/normalize-declarations'
import { orderConversions } from './order-conversions'
import { mapDeclarationToClasses } from './rules/map-declaration'

export interface TailwindConversion {
  className: string
  classes: string[]
  exact: ConvertedClass[]
  arbitrary: ConvertedClass[]
  /** The declarations, after shorthand expansion, that got no class. */
  unmatched: CssDeclaration[]
}

/** Converts CSS to Tailwind classes. Never throws for the content of its input. */
export function convert(input: CssInput, options?: TailwindConverterOptions): TailwindConversion {
  const resolved = resolveConverterOptions(options)
  const mapped: ConvertedClass[] = []
  const unmatched: CssDeclaration[] = []
  for (const declaration of expandShorthands(normalizeDeclarations(input))) {
    const converted = mapDeclarationToClasses(declaration, resolved)
    // An empty list would still count as a match; only a missing result makes the declaration
    // unmatched.
    if (converted) mapped.push(...converted)
    else unmatched.push(declaration)
  }

  // Ordering has to come last, because compression appends its merged classes to the end.
  const ordered = orderConversions(compressConvertedClasses(mapped, resolved), resolved)
  const classes = ordered.map(({ className }) => className)
  return {
    className: classes.join(' '),
    classes,
    exact: ordered.filter(({ kind }) => kind === 'exact'),
    arbitrary: ordered.filter(({ kind }) => kind === 'arbitrary'),
    unmatched,
  }
}

export function toTailwindClassName(input: CssInput, options?: TailwindConverterOptions): string {
  return convert(input, options).className
}

// Lets a caller who imports just this function reach the detailed result.
toTailwindClassName.convert = convert
