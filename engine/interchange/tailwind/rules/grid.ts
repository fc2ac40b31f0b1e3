/*
 * Turns grid placements and repeated tracks into utility classes, and returns undefined for a
 * property or value that has none here.
 */
import type { CssDeclaration } from '../css/declaration'
import { isIntegerText } from '../css/numbers'
import { ClassPrefixes } from '../tables/class-prefixes'
import { signedClass } from './class-syntax'

export function gridLineClass({ property, value }: CssDeclaration) {
  if (!/^grid-(column|row)-(start|end)$/.test(property) || !isIntegerText(value)) return undefined
  // The `!` relies on ClassPrefixes having an entry for the four properties that the pattern lets
  // through.
  return signedClass(ClassPrefixes.get(property)!, value)
}

export function gridSpanClass({ property, value }: CssDeclaration) {
  if (property !== 'grid-column' && property !== 'grid-row') return undefined
  // The first number is the suffix: "span 2 / span 2" ends in "-span-2".
  const span = value === '1 / -1' ? 'full' : /^span (\d+) \/ span \d+$/.exec(value)?.[1]
  return span && `${ClassPrefixes.get(property)}-span-${span}`
}

export function gridRepeatClass({ property, value }: CssDeclaration) {
  if (property !== 'grid-template-columns' && property !== 'grid-template-rows') return undefined
  const count = /^repeat\((\d+), minmax\(0, 1fr\)\)$/.exec(value)?.[1]
  return count && `${ClassPrefixes.get(property)}-${count}`
}
