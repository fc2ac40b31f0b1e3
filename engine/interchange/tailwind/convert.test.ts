/*
 * Checks the conversion from CSS to Tailwind classes against literal results. A table of cases,
 * grouped by topic, runs through toTailwindClassName and compares whole strings, so the order of
 * the classes is tested along with their names. Separate tests cover the other input forms,
 * variants from nested blocks, and the way convert sorts its results into exact, arbitrary and
 * unmatched. A last test pins the sizes of the lookup tables. The tests share no mutable state and
 * can run in any order.
 */
import { describe, expect, test } from 'vitest'
import { convert, toTailwindClassName } from './convert'
import type { TailwindConverterOptions } from './converter-options'
import { ClassPrefixes, LengthProperties } from './tables/class-prefixes'
import { DefaultColorPalette } from './tables/color-palette'
import { ExactValueClasses } from './tables/exact-value-classes'
import { SizeValueClasses } from './tables/size-value-classes'

/**
 * A row without the third element passes undefined as its options and so tests the defaults.
 */
type Case = [css: string, classes: string, options?: TailwindConverterOptions]

/**
 * The two colours test matching across notations: #010203 and rgb(1 2 3) both find ink. For brand,
 * the alpha becomes a percentage rounded to a whole number, so 12.5% gives brand/13.
 */
const brandTheme = { theme: { colors: { brand: 'oklch(0.6 0.2 30)', ink: 'rgb(1, 2, 3)' } } }

/**
 * Some rows repeat a property to test several values at once, and a class is expected for each, as
 * with the three opacities. Lengths count in steps of 4px: 8px gives 2, while 6px stays in
 * brackets unless numericMultipliers is "all", which allows 1.5. In brackets a space becomes an
 * underscore and a literal underscore gets a backslash. The default order is not that of the
 * input: the margin with 4, 8 and 12 gives mt-4 mx-8 mb-12, but mt-4 mb-12 mx-8 when sort is
 * "input".
 */
const cases: Record<string, Case[]> = {
  tables: [
    ['display: none', 'hidden'],
    ['display: None', '[display:None]'],
    ['display: constructor; constructor: name', '[display:constructor] [constructor:name]'],
    ['justify-content: space-between; align-items: flex-end', 'justify-between items-end'],
    [
      'background-clip: padding-box; text-underline-offset: 8px',
      'bg-clip-padding underline-offset-8',
    ],
    ['transform-origin: top right; font-weight: 700', 'font-bold origin-top-right'],
    ['width: 100VW; height: 33.333333%', 'w-screen h-1/3'],
    ['font-size: 1.125rem; line-height: 1.5', 'text-lg leading-normal'],
  ],
  lengths: [
    ['margin-top: -8px; margin-left: -1px; padding-left: 1px', '-mt-2 -ml-px pl-px'],
    ['margin-top: -0; width: 0rem; line-height: 40px', 'mt-0 w-0 leading-10'],
    ['margin-top: 6px; width: px; height: 0x10px', 'mt-[6px] w-[px] h-[0x10px]'],
    [
      'margin-top: 6px; top: 0.0625rem; left: 0.5px',
      'top-0.25 left-[0.5px] mt-1.5',
      { numericMultipliers: 'all' },
    ],
    ['border-width: 12px; border-radius: 12px', 'border-[12px] rounded-[12px]'],
    ['font-size: 32px; letter-spacing: 4px', 'text-[32px] tracking-[4px]'],
    ['outline-width: 12px; outline-offset: 1rem', 'outline-[12px] outline-offset-[1rem]'],
    ['border-inline-width: 2PX; border-top-width: 0', 'border-x-2 border-t-0'],
  ],
  'simple values': [
    ['z-index: -10; order: 2; tab-size: 4; columns: 3', '-z-10 order-2 tab-4 columns-3'],
    ['line-clamp: none; -webkit-line-clamp: 2; zoom: 1.5', 'line-clamp-none line-clamp-2 zoom-150'],
    ['flex-grow: 1; flex-shrink: 0; flex-grow: 2', 'grow shrink-0 grow-[2]'],
    ['opacity: 0.5; opacity: 0.07; opacity: 50%', 'opacity-50 opacity-[0.07] opacity-[50%]'],
    ['transition-duration: 0.3s; transition-delay: 1.5ms', 'duration-300 delay-[1.5ms]'],
    [
      'aspect-ratio: 16/9; aspect-ratio: 2 / 2; aspect-ratio: 4 / 3',
      'aspect-video aspect-square aspect-4/3',
    ],
    [`content: "it's"`, String.raw`content-['it\'s']`],
    [
      'grid-column-end: -1; grid-row: 1 / -1; grid-column: span 2 / span 3',
      '-col-end-1 row-span-full col-span-2',
    ],
    ['grid-template-rows: repeat(3, minmax(0, 1fr))', 'grid-rows-3'],
    ['grid-template-columns: repeat(3, 1fr)', 'grid-cols-[repeat(3,_1fr)]'],
    ['scroll-snap-type: inline  Mandatory', 'snap-x snap-mandatory'],
    ['background-color: var( --brand ); color: var(--a, red)', 'text-[var(--a,_red)] bg-(--brand)'],
    ['grid-area: main_area / 2', String.raw`[grid-area:main\_area_/_2]`],
  ],
  colors: [
    ['color: rgb(59, 130, 246); background-color: #EF4444', 'text-blue-500 bg-red-500'],
    ['color: currentColor; fill: White; stroke: #FFF', 'text-current fill-white stroke-[#FFF]'],
    [
      'color: rgba(0, 0, 0, 0.5); fill: rgba(239, 68, 68, 0.5)',
      'text-black/50 fill-[rgba(239,_68,_68,_0.5)]',
    ],
    ['color: #010203; fill: rgb(1 2 3)', 'text-ink fill-ink', brandTheme],
    [
      'color: oklch(0.6 0.2 30 / 0.5); fill: oklch(0.6 0.2 30/12.5%)',
      'text-brand/50 fill-brand/13',
      brandTheme,
    ],
    ['color: white', 'text-[white]', { colorMatch: 'none' }],
  ],
  effects: [
    ['filter: blur(4px) brightness(1.5) url(#f)', 'blur-[4px] brightness-150'],
    ['filter: blur(var(--a)) sepia(1)', 'filter-[blur(var(--a))_sepia(1)]'],
    ['filter: hue-rotate(-15deg); filter: brightness(0.07)', '-hue-rotate-15 brightness-[0.07]'],
    [
      'filter: opacity(50%); backdrop-filter: opacity(1)',
      'filter-[opacity(50%)] backdrop-opacity-100',
    ],
    ['backdrop-filter: blur(8px) grayscale(100%)', 'backdrop-blur backdrop-grayscale'],
    ['filter: drop-shadow(0  1px 2px rgb(0 0 0 / 0.15))', 'drop-shadow-sm'],
    ['box-shadow: 0 1px  2px 0 rgb(0 0 0 / 0.05)', 'shadow-xs'],
    ['transform: scale(1.5) rotate(-12.5deg)', '-rotate-[12.5deg] scale-150'],
    [
      'transform: skewX(3deg) translateY(-1px) rotateX(45deg)',
      'rotate-x-45 -translate-y-px skew-x-3',
    ],
    ['transform: rotate(0.5turn)', '[transform:rotate(0.5turn)]'],
    [
      'scale: 1.1; scale-x: -1; skew: 6deg; rotate: 45deg',
      'scale-[1.1] -scale-x-100 skew-6 rotate-45',
    ],
    ['translate: 1rem 1rem; translate: 1rem 2rem', 'translate-4 translate-[1rem_2rem]'],
    [
      'background-image: linear-gradient(to right, #ef4444 10%, transparent)',
      'bg-linear-to-r from-red-500 to-transparent',
    ],
    [
      'background-image: linear-gradient(45deg, white, rgb(1 2 3 / 50%) 20%, red)',
      'bg-linear-45 from-white via-[rgb(1_2_3_/_50%)] to-[red]',
    ],
    ['background-image: linear-gradient(red, blue)', 'bg-[linear-gradient(red,_blue)]'],
  ],
  shorthands: [
    ['overflow: hidden auto; gap: 4px 8px', 'overflow-x-hidden overflow-y-auto gap-y-1 gap-x-2'],
    [
      'place-items: center start; place-self: center',
      'items-center justify-items-start place-self-center',
    ],
    [
      'inset-block: 1rem 2rem; padding-inline: 4px 0; size: 8px',
      'top-4 bottom-8 w-2 h-2 ps-1 pe-0',
    ],
    [
      'list-style: square inside; text-decoration: underline red wavy',
      'list-inside underline decoration-wavy',
    ],
    ['border: 1px solid rgb(0 0 0)', 'border border-black border-solid'],
    ['border-top: 2px hidden; border-left: none', 'border-t-2 border-t-hidden [border-left:none]'],
    [
      'outline: 2px dashed; column-rule: 1px red',
      'outline-2 outline-dashed column-rule-[1px] column-rule-[red]',
    ],
    ['transition: all 0.3s ease-in 0.1s 1s', 'transition-all duration-300 ease-in delay-100'],
    [
      "font: italic bold 16px/1.5 'A B' serif",
      "text-base font-bold leading-normal italic font-['A_B']",
    ],
    ['background: white no-repeat center red', 'bg-white bg-no-repeat bg-center'],
    ['margin: 1px 2px 3px 4px 5px', 'm-[1px_2px_3px_4px_5px]'],
  ],
  'compression and order': [
    ['margin: 13px; padding: 4px 8px; inset: 0', 'inset-0 m-[13px] py-1 px-2'],
    ['margin: 1rem 2rem 3rem', 'mt-4 mx-8 mb-12'],
    ['margin: 1rem 2rem 3rem', 'mt-4 mb-12 mx-8', { sort: 'input' }],
    ['margin: 4px', 'mt-1 mr-1 mb-1 ml-1', { compression: 'none' }],
    ['margin: -4px', '-mt-1 -mr-1 -mb-1 -ml-1'],
    ['margin: 4px; margin-top: 8px', 'mt-2 m-1'],
    ['border-width: 1px; border-style: solid', 'border-t border-r border-b border-l border-solid'],
    ['border-radius: 8px 8px 0 0', 'rounded-t-lg rounded-b-none'],
    ['border-radius: 8px 0 0 8px', 'rounded-l-lg rounded-r-none'],
    ['border-radius: 8px 4px', 'rounded-tl-lg rounded-tr-sm rounded-br-lg rounded-bl-sm'],
    ['row-gap: 8px; column-gap: 0.5rem', 'gap-2'],
    [
      'cursor: move; transform: scale(2); color: black; display: flex',
      'flex text-black scale-200 cursor-move',
    ],
  ],
}

// Each row becomes a test of its own, titled with its CSS and classes, so one failing row doesn't
// hide the rest of its group.
describe.each(Object.entries(cases))('%s', (_, rows) => {
  for (const [css, classes, options] of rows) {
    test(`${css} → ${classes}`, () => expect(toTailwindClassName(css, options)).toBe(classes))
  }
})

describe('input forms', () => {
  test('CSS text drops unreadable pieces and reads the priority', () => {
    // Three pieces must vanish without an error: the blank one, the one without a colon and the
    // one with an empty value. The property name is read regardless of case, and the priority
    // needs no space before it.
    expect(toTailwindClassName(' ; nonsense; top:; COLOR:black!important;')).toBe('!text-black')
  })

  test('a map or an object takes camel case, vendor prefixes and bare numbers', () => {
    // A bare number means pixels where the property takes a length, so width 12 is 12px and gives
    // w-3, while z-index and the line clamp keep the plain number. A custom property also gets px
    // and keeps its capital letter. The empty string and null are dropped, but 0 is a value.
    const style = {
      zIndex: 12,
      width: 12,
      top: 0,
      left: '',
      right: null,
      WebkitLineClamp: 2,
      '--Gap': 3,
    }
    const classes = 'top-0 z-12 w-3 line-clamp-2 [--Gap:3px]'
    expect(toTailwindClassName(style)).toBe(classes)
    expect(toTailwindClassName(new Map(Object.entries(style)))).toBe(classes)
  })

  test('a style declaration gives values and priorities', () => {
    // An array with two added methods imitates a browser's style declaration, which lists property
    // names by index. The getter answers 8px for any name, so the blank entry has to be skipped
    // because of its name, not its value.
    const style = Object.assign(['width', '', 'height'], {
      getPropertyValue: () => '8px',
      getPropertyPriority: (name: string) => (name === 'height' ? 'important' : ''),
    })
    expect(toTailwindClassName(style)).toBe('w-2 !h-2')
  })

  test.each([
    ['dark', 'dark'],
    ['&::before', 'before'],
    ['&:first-child', 'first'],
    [':nth-child(2)', 'nth-child(2)'],
    ['@media print and (min-width:  1024px)', 'lg'],
    ['@media (pointer:coarse)', 'pointer-coarse'],
    ['@media (max-width:500px)', 'media-[(max-width:500px)]'],
    ['@supports (display:grid)', 'supports-[(display:grid)]'],
    ['@container (min-width: 448px)', '@md'],
    ['@container(min-width:450px)', '@min-[450px]'],
    ['@container (width>1px)', '@container-[(width>1px)]'],
  ])('the block %s gets the variant %s', (key, variant) => {
    expect(toTailwindClassName({ [key]: { top: 0 } })).toBe(`${variant}:top-0`)
  })

  test('variants nest in front of the important marker; unknown blocks are dropped', () => {
    const { classes, unmatched } = convert({
      '@media (min-width: 768px)': { '&:hover': { gap: '1rem !important' } },
      '& > p': { top: 0 },
    })
    // Compression can't produce this class, because it skips names that start with a variant or
    // "!". The single gap value therefore has to map to one class by itself.
    expect(classes).toEqual(['md:hover:!gap-4'])
    // The declaration in the unknown block is left out of the unmatched list too, so a caller gets
    // no sign of it.
    expect(unmatched).toEqual([])
  })
})

test('the result tells exact, arbitrary and unmatched declarations apart', () => {
  // The size splits into a width of 3px, which has no step on the 4px scale, and a height of 4px,
  // which is h-1. The blur counts as exact despite its brackets, since its own rule writes them.
  const css = 'filter: blur(3px); size: 3px 4px; all: unset'
  // Arrays have to match in length here, so an extra class in either list fails the test, while
  // members of a class that aren't named are ignored.
  expect(toTailwindClassName.convert(css, { allowArbitraryProperties: false })).toMatchObject({
    exact: [{ className: 'h-1', property: 'height' }, { className: 'blur-[3px]' }],
    arbitrary: [{ className: 'w-[3px]' }],
    unmatched: [{ property: 'all', value: 'unset' }],
  })
  // With bracket values turned off, the width falls back to a whole property in brackets. The same
  // fallback now takes "all", which was unmatched above because arbitrary properties were
  // disabled.
  expect(convert(css, { allowArbitraryValues: false }).arbitrary).toMatchObject([
    { className: '[width:3px]' },
    { className: '[all:unset]' },
  ])
})

test('the tables expand to their full size', () => {
  // Sums the inner collections, since the size of the outer map counts only its keys. A key that
  // occurs twice collapses in a map and lowers the total, so these numbers expose accidental
  // duplicates as well as lost rows. Adding an entry on purpose means updating them.
  const rowCount = (table: typeof ExactValueClasses) =>
    [...table.values()].reduce((count, rows) => count + rows.size, 0)
  expect([ExactValueClasses.size, rowCount(ExactValueClasses)]).toEqual([121, 574])
  expect([SizeValueClasses.size, rowCount(SizeValueClasses)]).toEqual([40, 302])
  expect([ClassPrefixes.size, LengthProperties.size]).toEqual([188, 93])
  expect(DefaultColorPalette.size).toBe(242)
})
