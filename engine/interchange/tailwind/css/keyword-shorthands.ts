/*
 * Splits shorthands whose tokens are told apart by their form, such as "1px solid red", into
 * longhands. The exported functions check the property name and have fillSlots walk the tokens. It
 * tries the slots from top to bottom, so a table's order decides between overlapping patterns. The
 * longhands come out in token order and keep the shorthand's priority and variants. A result of
 * undefined tells the caller to keep the shorthand whole.
 */
import type { CssDeclaration } from './declaration'
import { splitValueTokens } from './value-syntax'

/** A longhand and the tokens that it takes. With 'once' it takes only the first of them. */
type Slot = readonly [longhand: string, accepts: RegExp, limit?: 'once']

const ANY = /./
const STARTS_WITH_DIGIT = /^\d/
/**
 * Both "0.2s" and "200ms" match, since they start with a digit and end in "s".
 */
const TIME = /^\d.*s$/
const LINE_STYLE = /^(none|solid|dashed|dotted|double|groove|ridge|inset|outset)$/
/**
 * Takes "border", "border-top" or "border-inline-start", but not "border-width", which is split by
 * position instead.
 */
const BORDER_SHORTHAND = /^border(-(top|right|bottom|left|(inline|block)(-start|-end)?))?$/

const LIST_STYLE_SLOTS: readonly Slot[] = [
  ['list-style-position', /^(inside|outside)$/],
  ['list-style-type', /^(disc|decimal|none)$/],
]

const TEXT_DECORATION_SLOTS: readonly Slot[] = [
  ['text-decoration-line', /^(underline|overline|line-through|none)$/],
  ['text-decoration-style', /^(solid|double|dotted|dashed|wavy)$/],
]

/**
 * The first time fills the duration and closes that slot, so a second one falls through to the
 * delay: "opacity 200ms ease 50ms" gives a duration of 200ms and a delay of 50ms.
 */
const TRANSITION_SLOTS: readonly Slot[] = [
  ['transition-duration', TIME, 'once'],
  ['transition-delay', TIME, 'once'],
  ['transition-timing-function', /^(ease|ease-in|ease-out|ease-in-out|linear)$/],
  ['transition-property', /^(all|none|color|opacity|shadow|transform)$/],
]

/** A token for this slot is a font size and a line height around a slash. */
const SIZE_AND_LINE_HEIGHT = 'font-size/line-height'

/**
 * The order matters: "700" and "16px/1.5" also start with a digit, so the weight and the slash
 * must be tried before the plain size. The family accepts any token and must stay last.
 */
const FONT_SLOTS: readonly Slot[] = [
  ['font-style', /^(italic|oblique)$/],
  ['font-weight', /^(normal|bold|[1-9]00)$/],
  [SIZE_AND_LINE_HEIGHT, /\//],
  ['font-size', STARTS_WITH_DIGIT],
  ['font-family', ANY, 'once'],
]

const BACKGROUND_SLOTS: readonly Slot[] = [
  ['background-repeat', /^(repeat|no-repeat|repeat-x|repeat-y|space|round)$/],
  ['background-size', /^(cover|contain)$/],
  ['background-attachment', /^(fixed|local|scroll)$/],
  ['background-position', /^(center|top|bottom|left|right)$/],
  ['background-image', /^none$/],
  ['background-color', ANY, 'once'],
]

export function expandListStyleShorthand(shorthand: CssDeclaration) {
  return shorthand.property === 'list-style' ? fillSlots(shorthand, LIST_STYLE_SLOTS) : undefined
}

export function expandTextDecoration(shorthand: CssDeclaration) {
  if (shorthand.property !== 'text-decoration') return undefined
  return fillSlots(shorthand, TEXT_DECORATION_SLOTS)
}

export function expandTransition(shorthand: CssDeclaration) {
  // As "none" would also fit transition-property, it is held back here and the shorthand stays
  // whole.
  if (shorthand.property !== 'transition' || shorthand.value === 'none') return undefined
  return fillSlots(shorthand, TRANSITION_SLOTS, shorthand.value.split(/\s+/))
}

export function expandBackground(shorthand: CssDeclaration) {
  return shorthand.property === 'background' ? fillSlots(shorthand, BACKGROUND_SLOTS) : undefined
}

export function expandOutline(shorthand: CssDeclaration) {
  return shorthand.property === 'outline' ? expandLine(shorthand) : undefined
}

export function expandColumnRule(shorthand: CssDeclaration) {
  return shorthand.property === 'column-rule' ? expandLine(shorthand) : undefined
}

export function expandBorderSide(shorthand: CssDeclaration) {
  if (!BORDER_SHORTHAND.test(shorthand.property)) return undefined
  // Without this extra slot "hidden" would match no line style and end up as the color.
  const longhands = expandLine(shorthand, [[`${shorthand.property}-style`, /^hidden$/]])
  // The slots have no limit and name only three longhands, so a fourth token would set one of them
  // twice. Such a value stays whole.
  return longhands && longhands.length <= 3 ? longhands : undefined
}

export function expandFont(shorthand: CssDeclaration) {
  const tokens = splitValueTokens(shorthand.value)
  if (shorthand.property !== 'font' || tokens.length < 2) return undefined
  return atLeastTwo(fillSlots(shorthand, FONT_SLOTS, tokens)?.flatMap(splitSizeAndLineHeight))
}

function splitSizeAndLineHeight(declaration: CssDeclaration): CssDeclaration[] {
  if (declaration.property !== SIZE_AND_LINE_HEIGHT) return [declaration]
  const [size = '', lineHeight = ''] = declaration.value.split('/')
  return [
    { ...declaration, property: 'font-size', value: size },
    { ...declaration, property: 'line-height', value: lineHeight },
  ].filter(({ value }) => value)
}

/** The width, style and color of a border, outline or column rule. */
function expandLine(shorthand: CssDeclaration, extraSlots: readonly Slot[] = []) {
  // Every token finds a slot here, so a value with a single token, such as "outline: none", falls
  // short of two longhands and stays whole.
  return atLeastTwo(
    fillSlots(shorthand, [
      ...extraSlots,
      [`${shorthand.property}-style`, LINE_STYLE],
      [`${shorthand.property}-width`, STARTS_WITH_DIGIT],
      [`${shorthand.property}-color`, ANY],
    ]),
  )
}

/** Gives each token to the first open slot that accepts it, and drops the tokens without one. */
function fillSlots(
  shorthand: CssDeclaration,
  slots: readonly Slot[],
  tokens = splitValueTokens(shorthand.value),
): CssDeclaration[] | undefined {
  const longhands: CssDeclaration[] = []
  // A 'once' slot closes as soon as a longhand with its name has been collected; the others stay
  // open.
  const isOpen = ([longhand, , limit]: Slot) =>
    limit !== 'once' || !longhands.some(({ property }) => property === longhand)
  for (const value of tokens) {
    const slot = slots.find((candidate) => candidate[1].test(value) && isOpen(candidate))
    if (slot) longhands.push({ ...shorthand, property: slot[0], value })
  }
  return longhands.length > 0 ? longhands : undefined
}

function atLeastTwo(longhands: CssDeclaration[] | undefined) {
  return longhands && longhands.length >= 2 ? longhands : undefined
}
