/*
 * Checks the Tailwind classes exported for sample layers in two ways. First, Tailwind itself must
 * generate CSS for each class. Second, in a browser, an element with the classes must have the
 * same computed style and bounds as one with the exported style object set inline. Both tests
 * build a layer graph, export its nodes and compile with a fresh compiler.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { type Browser, chromium } from 'playwright-core'
import { compile } from 'tailwindcss'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../app/src/runtime/browser/find-browser.mjs'
import { solidFill } from '../../engine/document/records/paint'
import { tailwindClassesForNode } from '../../engine/interchange/jsx/node-classes'
import { nodeStyleObject } from '../../engine/interchange/jsx/node-style'
import {
  corners,
  effect,
  graphOf,
  type Layer,
  paddings,
  stroke,
} from '../../engine/interchange/jsx/testing/sample-layers'
import { toTailwindClassName } from '../../engine/interchange/tailwind/convert'

/**
 * `compile` gets its CSS as a string, so the theme variables are read from the installed package
 * and put in front of the utilities.
 */
const theme = readFileSync(createRequire(import.meta.url).resolve('tailwindcss/theme.css'), 'utf8')

/**
 * Includes fractions and odd sizes, so that the export meets lengths between the steps of
 * Tailwind's scale as well as on them.
 */
const lengths = [0.5, 1, 2, 3, 4, 6, 8, 12, 13, 14, 16, 20, 24, 32, 33.3, 48, 128]
/**
 * Names that are hard to write in a class: with spaces, a leading digit, Chinese characters, an
 * underscore, which Tailwind reads as a space in arbitrary values, and quotes, brackets and a
 * brace.
 */
const families = [
  'Noto Sans SC',
  'Source Sans 3',
  '3270',
  '思源黑体',
  'my_font',
  `It's [a] "font"; }`,
]
const fills = [{ ...solidFill({ r: 0.2, g: 0.4, b: 0.6, a: 1 }), opacity: 0.5 }]

/**
 * Each length is used for many properties at once, also negated for rotation and spread. The
 * opacity n / 200 stays below 1, at most 128 / 200 = 0.64. The families also vary the weight, from
 * 250 to 500 in steps of 50.
 */
const layers: Layer[] = [
  ...lengths.flatMap((n): Layer[] => [
    { width: n, height: n * 3, cornerRadius: n, strokes: [stroke(n)], fills, opacity: n / 200 },
    {
      ...corners(n, n, 0, 0),
      rotation: n,
      effects: [effect('DROP_SHADOW', n), effect('LAYER_BLUR', n)],
    },
    {
      ...corners(n, 8, 8, n),
      rotation: -n,
      effects: [effect('INNER_SHADOW', n, { spread: -n }), effect('BACKGROUND_BLUR', n)],
    },
    {
      ...paddings(n, n, n, n),
      layoutMode: 'VERTICAL',
      itemSpacing: n,
      counterAxisAlign: 'CENTER',
      counterAxisSizing: 'FILL',
    },
    {
      ...paddings(n, 1, 0, 1),
      layoutMode: 'HORIZONTAL',
      layoutWrap: 'WRAP',
      itemSpacing: 8,
      counterAxisSpacing: n,
      primaryAxisAlign: 'MAX',
    },
    {
      layoutMode: 'VERTICAL',
      layoutWrap: 'WRAP',
      itemSpacing: n,
      counterAxisSpacing: 8,
      counterAxisAlignContent: 'SPACE_BETWEEN',
    },
    { type: 'ELLIPSE', width: n, height: 10 },
    {
      ...paddings(n, 4, n, 4),
      layoutMode: 'GRID',
      gridColumnGap: n,
      gridRowGap: 4,
      clipsContent: true,
    },
    {
      type: 'TEXT',
      fontSize: n,
      fills,
      textAlignHorizontal: 'JUSTIFIED',
      effects: [effect('DROP_SHADOW', n)],
    },
  ]),
  ...families.map(
    (fontFamily, index): Layer => ({ type: 'TEXT', fontFamily, fontWeight: 250 + 50 * index }),
  ),
]

/** Layers whose classes the style object lacks, or expresses differently (`rounded-full`). */
const uncomparedLayers: Layer[] = [
  {
    layoutMode: 'GRID',
    layoutDirection: 'RTL',
    cornerRadius: 10_000,
    gridTemplateColumns: [
      { sizing: 'FIXED', value: 10.5 },
      { sizing: 'FR', value: 2 },
    ],
    gridTemplateRows: [{ sizing: 'FR', value: 1 }],
    children: [{ layoutGrow: 1, gridPosition: { column: 14, columnSpan: 2, row: 1, rowSpan: 3 } }],
  },
]

/**
 * Nested layers are exported too; only the root and the page, which the samples do not describe,
 * are left out. The result is plain data, so it can be passed to the browser.
 */
function exportAll(layersToExport: Layer[]) {
  const { graph } = graphOf(...layersToExport)
  const page = graph.getPages()[0]!
  return [...graph.getAllNodes()]
    .filter(({ id }) => id !== graph.rootId && id !== page.id)
    .map((node) => ({
      classes: tailwindClassesForNode(node, graph),
      style: nodeStyleObject(node, graph),
    }))
}

const createCompiler = () => compile(`${theme} @tailwind utilities;`)

/** Runs in the page: how an element with the classes differs from one with the inline style. */
function compareWithInlineStyles(exported: ReturnType<typeof exportAll>) {
  function computedStyleOf(element: HTMLElement) {
    // An element has no computed style until it is in the document.
    document.body.append(element)
    const style = getComputedStyle(element)
    // Custom properties are skipped, since Tailwind sets variables of its own that an inline style
    // lacks.
    const names = [...style].filter((name) => !name.startsWith('--'))
    const { x, y, width, height } = element.getBoundingClientRect()
    const computed = {
      ...Object.fromEntries(names.map((name) => [name, style.getPropertyValue(name)])),
      // Tailwind stacks empty ring shadows in front, and its named font sizes bring a line height.
      'box-shadow': style.boxShadow.replaceAll('rgba(0, 0, 0, 0) 0px 0px 0px 0px, ', ''),
      'line-height': undefined,
      // Tailwind sets `rotate` rather than `transform`; the bounds show that they are equivalent.
      rotate: undefined,
      transform: undefined,
      bounds: [x, y, width, height].map((length) => length.toFixed(2)),
    }
    // Removed before the next element is measured, so both stand in the same place and their
    // bounds can be compared. The values were copied before, because a computed style is live.
    element.remove()
    return computed
  }
  return exported.map(({ classes, style }) => {
    const withClasses = document.createElement('div')
    withClasses.className = classes.join(' ')
    const inline = document.createElement('div')
    Object.assign(inline.style, style)
    // The browser ignores a value that it cannot parse, and the property then reads as empty.
    // Without this check, such a value would show only as a puzzling difference, or not at all.
    const rejected = Object.keys(style).filter((name) => !Reflect.get(inline.style, name))
    const actual: Record<string, unknown> = computedStyleOf(withClasses)
    // `String` turns the bounds into text, since two arrays are never equal by identity.
    const differences = Object.entries(computedStyleOf(inline))
      .filter(([name, value]) => String(value) !== String(actual[name]))
      .map(([name, value]) => `${name}: ${actual[name]} instead of ${value}`)
    return { classes, problems: [...rejected.map((name) => `${name} is not CSS`), ...differences] }
  })
}

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser()! })
})
afterAll(() => browser.close())

test('every exported class compiles to CSS in Tailwind', async () => {
  // The set is needed for the check below: a repeated class would not change the CSS the second
  // time and would look unknown. The added class covers a media query together with `!important`.
  const classes = new Set([
    ...exportAll([...layers, ...uncomparedLayers]).flatMap((layer) => layer.classes),
    toTailwindClassName({ '@media (min-width: 768px)': { gap: '1rem !important' } }),
  ])
  // build() accumulates classes across calls, so only a class that Tailwind knows changes the CSS.
  const compiler = await createCompiler()
  const unknown = [...classes].filter((name) => compiler.build([]) === compiler.build([name]))
  expect(unknown).toEqual([])
})

test('the classes compute to the same style as the style object set inline', async () => {
  const exported = exportAll(layers)
  const page = await browser.newPage()
  const css = (await createCompiler()).build(exported.flatMap((layer) => layer.classes))
  await page.addStyleTag({ content: css })
  // Playwright sends the function as source text, so it may use only its argument and what the
  // browser provides.
  const results = await page.evaluate(compareWithInlineStyles, exported)
  // Only layers with problems are kept, so a failure prints just those.
  expect(results.filter(({ problems }) => problems.length > 0)).toEqual([])
})
