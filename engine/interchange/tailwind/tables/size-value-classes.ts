/*
 * Builds the table that takes a property and one of its values to a finished class. Small groups
 * map CSS values to class suffixes, and the rows combine the groups a property supports and put
 * its prefix in front. Keyword lists whose suffix follows from the value go through classesFor
 * instead. The work is done once, while the module loads.
 */
import { PX_PER_REM } from '../css/numbers'
import { type ClassesByValue, classesFor, createClassTable } from './class-table'

type SuffixesByValue = Readonly<Record<string, string>>

const AUTO = { auto: 'auto' }
const NONE = { none: 'none' }
/**
 * Kept apart from the other fractions because some minimum and maximum sizes take one half but no
 * thirds or quarters.
 */
const HALF = { '50%': '1/2' }
const FULL = { '100%': 'full' }
/**
 * Percentages match as text, with six decimals for thirds: "33.33%" finds nothing here.
 */
const FRACTIONS = { ...HALF, '33.333333%': '1/3', '66.666667%': '2/3', '25%': '1/4', '75%': '3/4' }
const FIFTHS = { '20%': '1/5', '40%': '2/5', '60%': '3/5', '80%': '4/5' }
const SIXTHS = { '16.666667%': '1/6', '83.333333%': '5/6' }
const INTRINSIC = { 'min-content': 'min', 'max-content': 'max', 'fit-content': 'fit' }
/**
 * `screen` depends on the axis: "100vw" has it as a width and "100vh" as a height, but not the
 * other way round.
 */
const WIDTHS = { ...FULL, ...INTRINSIC, '100vw': 'screen' }
const HEIGHTS = { ...FULL, ...INTRINSIC, '100vh': 'screen' }
const VIEWPORT_WIDTHS = { '100dvw': 'dvw', '100lvw': 'lvw', '100svw': 'svw' }
const VIEWPORT_HEIGHTS = { '100dvh': 'dvh', '100lvh': 'lvh', '100svh': 'svh' }

const CORNER_RADII = {
  0: 'none',
  '0px': 'none',
  '9999px': 'full',
  ...inPxAndRem({ 4: 'sm', 8: 'lg' }),
}
/**
 * These go with the `border-radius` shorthand only; on a single corner, "6px" has no entry.
 */
const FURTHER_RADII = inPxAndRem({ 2: 'xs', 6: 'md', 12: 'xl', 16: '2xl', 24: '3xl' })
const FONT_SIZES = inPxAndRem({
  12: 'xs',
  14: 'sm',
  16: 'base',
  18: 'lg',
  20: 'xl',
  24: '2xl',
  30: '3xl',
  36: '4xl',
  48: '5xl',
  60: '6xl',
  72: '7xl',
  96: '8xl',
  128: '9xl',
})
/**
 * A bare number and a length are different keys: "1.25" is `leading-tight`, but "1.25rem", the
 * same as "20px", is `leading-5`.
 */
const LINE_HEIGHTS = {
  ...inPxAndRem({ 16: '4', 20: '5', 24: '6', 28: '7', 32: '8' }),
  1: 'none',
  1.25: 'tight',
  1.375: 'snug',
  1.5: 'normal',
  1.625: 'relaxed',
  2: 'loose',
  normal: 'normal',
}
const LETTER_SPACINGS = {
  normal: 'normal',
  '-0.05em': 'tighter',
  '-0.025em': 'tight',
  '0.025em': 'wide',
  '0.05em': 'wider',
  '0.1em': 'widest',
}
/**
 * classesFor drops the unit, so "0" and "0px" both end in "-0".
 */
const OUTLINE_LENGTHS = '0, 0px, 1px, 2px, 4px, 8px'
const OVERFLOWS = 'auto, hidden, clip, visible, scroll'
/**
 * The list may run over a line break, because classesFor splits at a comma and the whitespace
 * after it, of whatever kind.
 */
const CURSORS = `alias, auto, cell, context-menu, copy, crosshair, default, grab, grabbing, help,
  move, not-allowed, pointer, progress, text, wait, zoom-in, zoom-out`

/** Sizes and a few keywords with a class of their own, looked up in lower case. */
export const SizeValueClasses = createClassTable({
  width: withPrefix('w', AUTO, FRACTIONS, WIDTHS, VIEWPORT_WIDTHS),
  height: withPrefix('h', AUTO, FRACTIONS, HEIGHTS, VIEWPORT_HEIGHTS),
  'inline-size': withPrefix('w', AUTO, WIDTHS, VIEWPORT_WIDTHS),
  'block-size': withPrefix('h', AUTO, HEIGHTS, VIEWPORT_HEIGHTS),
  'flex-basis': withPrefix('basis', AUTO, FULL, FRACTIONS, FIFTHS, SIXTHS),
  'min-width': withPrefix('min-w', HALF, WIDTHS, VIEWPORT_WIDTHS),
  'min-height': withPrefix('min-h', HALF, HEIGHTS, VIEWPORT_HEIGHTS),
  'max-width': withPrefix('max-w', HALF, WIDTHS, VIEWPORT_WIDTHS, NONE),
  'max-height': withPrefix('max-h', HALF, HEIGHTS, VIEWPORT_HEIGHTS, NONE),
  'min-inline-size': withPrefix('min-w', WIDTHS),
  'min-block-size': withPrefix('min-h', HEIGHTS),
  'max-inline-size': withPrefix('max-w', WIDTHS, NONE),
  'max-block-size': withPrefix('max-h', HEIGHTS, NONE),
  margin: withPrefix('m', AUTO),
  'margin-top': withPrefix('mt', AUTO),
  'margin-right': withPrefix('mr', AUTO),
  'margin-bottom': withPrefix('mb', AUTO),
  'margin-left': withPrefix('ml', AUTO),
  columns: withPrefix('columns', AUTO),
  'border-radius': withPrefix('rounded', CORNER_RADII, FURTHER_RADII),
  'border-top-left-radius': withPrefix('rounded-tl', CORNER_RADII),
  'border-top-right-radius': withPrefix('rounded-tr', CORNER_RADII),
  'border-bottom-right-radius': withPrefix('rounded-br', CORNER_RADII),
  'border-bottom-left-radius': withPrefix('rounded-bl', CORNER_RADII),
  'border-start-start-radius': withPrefix('rounded-ss', CORNER_RADII),
  'border-start-end-radius': withPrefix('rounded-se', CORNER_RADII),
  'border-end-end-radius': withPrefix('rounded-ee', CORNER_RADII),
  'border-end-start-radius': withPrefix('rounded-es', CORNER_RADII),
  'font-size': withPrefix('text', FONT_SIZES),
  'line-height': withPrefix('leading', LINE_HEIGHTS),
  'letter-spacing': withPrefix('tracking', LETTER_SPACINGS),
  'outline-width': classesFor('outline', OUTLINE_LENGTHS),
  'outline-offset': classesFor('outline-offset', OUTLINE_LENGTHS),
  overflow: classesFor('overflow', OVERFLOWS),
  'overflow-x': classesFor('overflow-x', OVERFLOWS),
  'overflow-y': classesFor('overflow-y', OVERFLOWS),
  cursor: classesFor('cursor', CURSORS),
  'pointer-events': classesFor('pointer-events', 'none, auto'),
  resize: { none: 'resize-none', both: 'resize', horizontal: 'resize-x', vertical: 'resize-y' },
  'user-select': classesFor('select', 'none, text, all, auto'),
})

/**
 * If two groups share a value, the later one wins, because fromEntries keeps the last entry of a
 * key. This and inPxAndRem have to stay function declarations: the constants above call them
 * before their own lines are reached.
 */
function withPrefix(prefix: string, ...groups: SuffixesByValue[]): ClassesByValue {
  const entries = groups.flatMap((suffixes) => Object.entries(suffixes))
  return Object.fromEntries(entries.map(([value, suffix]) => [value, `${prefix}-${suffix}`]))
}

/**
 * With 16 pixels to the rem, { 12: 'xs' } becomes "12px" and "0.75rem", both with the suffix "xs".
 */
function inPxAndRem(suffixesByPixels: Record<number, string>): SuffixesByValue {
  return Object.fromEntries(
    Object.entries(suffixesByPixels).flatMap(([pixels, suffix]) => [
      [`${pixels}px`, suffix],
      [`${Number(pixels) / PX_PER_REM}rem`, suffix],
    ]),
  )
}
