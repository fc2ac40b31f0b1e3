import type { CssDeclaration } from './css/declaration'

/** A class with the declaration that it came from. */
export interface ConvertedClass extends CssDeclaration {
  /** Includes the variants and the important marker. */
  readonly className: string
  /** Only the two generic fallbacks are "arbitrary"; a rule's own bracket class is "exact". */
  readonly kind: 'exact' | 'arbitrary'
}

export function toConvertedClass(
  declaration: CssDeclaration,
  utility: string,
  kind: ConvertedClass['kind'],
): ConvertedClass {
  // Tailwind reads "md:!p-4" but not "!md:p-4".
  const marked = declaration.important ? `!${utility}` : utility
  return { ...declaration, className: [...declaration.variants, marked].join(':'), kind }
}

export function withClassName(source: ConvertedClass, className: string): ConvertedClass {
  return { ...source, className }
}
