/*
 * Picks the utility classes for one CSS declaration. It first asks the lookup tables and the rules
 * for a class that expresses the value exactly, and the first answer ends the search. If there is
 * none, the options decide whether a bracket class is built instead. The results are wrapped
 * together with the declaration and the way they were found.
 */
import { type ConvertedClass, toConvertedClass } from '../converted-class'
import type { ResolvedConverterOptions } from '../converter-options'
import type { CssDeclaration } from '../css/declaration'
import { ClassPrefixes } from '../tables/class-prefixes'
import { ExactValueClasses } from '../tables/exact-value-classes'
import { SizeValueClasses } from '../tables/size-value-classes'
import { arbitraryPropertyClass, arbitraryValueClass } from './class-syntax'
import { mapColorDeclaration } from './color'
import { cssVariableClass } from './css-variable'
import { mapFilterDeclaration } from './filter'
import { mapLinearGradient } from './gradient'
import { lengthClass, mapBorderWidth } from './length'
import { boxShadowClass } from './shadow'
import { contentClass, mapMiscExactValue, mapScrollSnapType, opacityClass } from './simple-values'
import { mapTransformDeclaration } from './transform'

/** The classes of the first rule that knows the declaration, else a bracket class if allowed. */
export function mapDeclarationToClasses(
  declaration: CssDeclaration,
  options: ResolvedConverterOptions,
): ConvertedClass[] | undefined {
  const exact = exactUtilities(declaration, options)
  // A rule answers with one class or with several, such as `snap-x` and `snap-mandatory`; flat()
  // makes a plain list of both forms.
  if (exact) return [exact].flat().map((utility) => toConvertedClass(declaration, utility, 'exact'))
  const arbitrary = arbitraryUtility(declaration, options)
  return arbitrary ? [toConvertedClass(declaration, arbitrary, 'arbitrary')] : undefined
}

function exactUtilities(declaration: CssDeclaration, options: ResolvedConverterOptions) {
  const { property, value } = declaration
  // Order matters, since `??` stops at the first answer. The first table compares the value as
  // written, the second in lower case, so "AUTO" can still match there.
  return (
    ExactValueClasses.get(property)?.get(value) ??
    SizeValueClasses.get(property)?.get(value.toLowerCase()) ??
    contentClass(declaration) ??
    mapMiscExactValue(declaration) ??
    mapBorderWidth(declaration) ??
    opacityClass(declaration) ??
    lengthClass(declaration, options) ??
    mapColorDeclaration(declaration, options) ??
    mapTransformDeclaration(declaration, options) ??
    mapScrollSnapType(declaration) ??
    mapFilterDeclaration(declaration) ??
    boxShadowClass(declaration) ??
    mapLinearGradient(declaration, options) ??
    cssVariableClass(declaration)
  )
}

function arbitraryUtility({ property, value }: CssDeclaration, options: ResolvedConverterOptions) {
  const prefix = ClassPrefixes.get(property)
  // A property with a prefix still falls through to the property form when arbitrary values are
  // off but arbitrary properties are on.
  if (prefix && options.allowArbitraryValues) return arbitraryValueClass(prefix, value)
  return options.allowArbitraryProperties ? arbitraryPropertyClass(property, value) : undefined
}
