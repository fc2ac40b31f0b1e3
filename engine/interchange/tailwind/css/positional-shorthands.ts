/*
 * Splits shorthands whose values are told apart by position alone. An expander picks the longhands
 * for its property, and distribute pairs them with the values by index, so both lists must be in
 * CSS order. If the counts differ the result is undefined, and the caller keeps the shorthand.
 * Four-side shorthands and "size" fill in omitted values first; the others need exactly one value
 * for each longhand.
 */
import type { CssDeclaration } from './declaration'
import { splitValueTokens } from './value-syntax'

type Pair = readonly [string, string]
export type Four<Item> = readonly [Item, Item, Item, Item]

/** The longhands that a pattern such as "border-*-width" names: top, right, bottom, left. */
export function sideProperties(pattern: string): Four<string> {
  const side = (name: string) => pattern.replace('*', name)
  return [side('top'), side('right'), side('bottom'), side('left')]
}

/**
 * Clockwise from the top left, the order in which border-radius takes its values. Another order
 * would give corners the wrong radius.
 */
export const CORNER_PROPERTIES: Four<string> = [
  'border-top-left-radius',
  'border-top-right-radius',
  'border-bottom-right-radius',
  'border-bottom-left-radius',
]

const FourSideShorthands = new Map([
  ['margin', sideProperties('margin-*')],
  ['padding', sideProperties('padding-*')],
  ['inset', sideProperties('*')],
  ['border-color', sideProperties('border-*-color')],
  ['border-style', sideProperties('border-*-style')],
  ['border-width', sideProperties('border-*-width')],
  ['border-radius', CORNER_PROPERTIES],
  ['scroll-margin', sideProperties('scroll-margin-*')],
  ['scroll-padding', sideProperties('scroll-padding-*')],
])

/**
 * The generated entries end in "-start" and "-end"; "inset-block" maps to the physical top and
 * bottom instead.
 */
const TwoValueShorthands = new Map<string, Pair>([
  ['overscroll-behavior', ['overscroll-behavior-x', 'overscroll-behavior-y']],
  ['inset-block', ['top', 'bottom']],
  ...[
    'margin-inline',
    'margin-block',
    'padding-inline',
    'padding-block',
    'inset-inline',
    'scroll-margin-inline',
    'scroll-margin-block',
    'scroll-padding-inline',
    'scroll-padding-block',
  ].map((name): [string, Pair] => [name, [`${name}-start`, `${name}-end`]]),
])

export function expandOverflowShorthand(shorthand: CssDeclaration) {
  if (shorthand.property !== 'overflow') return undefined
  return distribute(shorthand, ['overflow-x', 'overflow-y'])
}

export function expandGapShorthand(shorthand: CssDeclaration) {
  if (shorthand.property !== 'gap') return undefined
  return distribute(shorthand, ['row-gap', 'column-gap'])
}

export function expandPlaceShorthand(shorthand: CssDeclaration) {
  const subject = /^place-(items|content|self)$/.exec(shorthand.property)?.[1]
  return subject ? distribute(shorthand, [`align-${subject}`, `justify-${subject}`]) : undefined
}

export function expandTwoValueShorthand(shorthand: CssDeclaration) {
  const longhands = TwoValueShorthands.get(shorthand.property)
  // A single value, as in "margin-inline: 4px", does not match two longhands, so that shorthand
  // stays whole.
  return longhands && distribute(shorthand, longhands)
}

export function expandSizeShorthand(shorthand: CssDeclaration) {
  if (shorthand.property !== 'size') return undefined
  const tokens = splitValueTokens(shorthand.value)
  // One value serves both axes: "10px" becomes width 10px and height 10px.
  const values = tokens.length === 1 ? [...tokens, ...tokens] : tokens
  return distribute(shorthand, ['width', 'height'], values)
}

export function expandFourSides(shorthand: CssDeclaration) {
  const longhands = FourSideShorthands.get(shorthand.property)
  const values = longhands && expandFourValues(shorthand.value)
  return values && distribute(shorthand, longhands, values)
}

function expandFourValues(value: string): Four<string> | undefined {
  const tokens = splitValueTokens(value)
  if (!tokens[0] || tokens.length > 4) return undefined
  const first = tokens[0]
  // An omitted value copies its opposite side, or the top for the right: "1px 2px" gives 1px 2px
  // 1px 2px, and "1px 2px 3px" gives 1px 2px 3px 2px. The defaults are read from left to right, so
  // fourth sees the resolved second.
  const [, second = first, third = first, fourth = second] = tokens
  return [first, second, third, fourth]
}

/** One value for each longhand; with more or fewer values the shorthand stays whole. */
function distribute(
  shorthand: CssDeclaration,
  longhands: readonly string[],
  values: readonly string[] = splitValueTokens(shorthand.value),
): CssDeclaration[] | undefined {
  // This check is what makes the non-null assertion below hold.
  if (values.length !== longhands.length) return undefined
  return longhands.map((property, index) => ({ ...shorthand, property, value: values[index]! }))
}
