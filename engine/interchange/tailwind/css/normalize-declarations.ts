import { type CssDeclaration, makeDeclaration, type RawValue } from './declaration'
import { variantForKey } from './variants'

/** Properties in camel or kebab case, and blocks under keys such as "&:hover" or "@media …". */
interface NestedStyles {
  readonly [key: string]: RawValue | NestedStyles
}

type StyleDeclaration = ArrayLike<string> &
  Pick<CSSStyleDeclaration, 'getPropertyValue' | 'getPropertyPriority'>

type StyleMap = ReadonlyMap<string, RawValue>

export type CssInput = string | StyleDeclaration | StyleMap | NestedStyles

export function normalizeDeclarations(input: CssInput): CssDeclaration[] {
  if (typeof input === 'string') return parseCssText(input)
  if (isStyleDeclaration(input)) return readStyleDeclaration(input)
  if (isStyleMap(input))
    return [...input].flatMap(([name, raw]) => makeDeclaration(name, raw) ?? [])
  return flattenNestedStyles(input, [])
}

// `instanceof` won't do: CSSStyleDeclaration does not exist in a worker or in Node.
function isStyleDeclaration(input: object): input is StyleDeclaration {
  return 'getPropertyValue' in input && typeof input.getPropertyValue === 'function'
}

function isStyleMap(input: object): input is StyleMap {
  return input instanceof Map
}

/** A plain declaration list: selectors and comments are not read, and every ";" ends a value. */
function parseCssText(text: string): CssDeclaration[] {
  return text.split(';').flatMap((piece) => {
    const colon = piece.indexOf(':')
    if (colon < 0) return []
    return makeDeclaration(piece.slice(0, colon).trim(), piece.slice(colon + 1).trim()) ?? []
  })
}

function readStyleDeclaration(style: StyleDeclaration): CssDeclaration[] {
  return Array.from(style)
    .filter(Boolean)
    .map((property) => ({
      property,
      value: style.getPropertyValue(property),
      important: style.getPropertyPriority(property) === 'important',
      variants: [],
    }))
}

function flattenNestedStyles(styles: NestedStyles, variants: readonly string[]): CssDeclaration[] {
  return Object.entries(styles).flatMap(([key, value]) => {
    if (typeof value === 'object' && value !== null) {
      const variant = variantForKey(key)
      return variant ? flattenNestedStyles(value, [...variants, variant]) : []
    }
    const declaration = makeDeclaration(key, value)
    return declaration ? [{ ...declaration, variants }] : []
  })
}
