/*
 * Writes a value that is a single var() reference as a short class, for the listed properties
 * only. Another property or value gives undefined.
 */
import type { CssDeclaration } from '../css/declaration'
import { ClassPrefixes } from '../tables/class-prefixes'

/**
 * The prefixes are looked up once, when the module loads. A property without one maps to undefined
 * and gives no class.
 */
const CssVariablePrefixes = new Map(
  `color background-color outline-color fill stroke caret-color accent-color text-decoration-color
  border-color border-top-color border-right-color border-bottom-color border-left-color
  width height min-width min-height max-width max-height gap row-gap column-gap
  padding padding-top padding-right padding-bottom padding-left
  margin margin-top margin-right margin-bottom margin-left
  font-size font-family line-height letter-spacing border-radius border-width box-shadow`
    .split(/\s+/)
    .map((property) => [property, ClassPrefixes.get(property)]),
)

/** `var(--brand)`, without a fallback, becomes a class such as `bg-(--brand)`. */
export function cssVariableClass({ property, value }: CssDeclaration): string | undefined {
  const prefix = CssVariablePrefixes.get(property)
  // The anchors reject "var(--a, red)" and "calc(var(--a))".
  const name = /^var\(\s*(--[\w-]+)\s*\)$/.exec(value)?.[1]
  return prefix && name && `${prefix}-(${name})`
}
