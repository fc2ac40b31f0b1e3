/*
 * Checks color resolution, formatting, plugin data lookup and document conversion against fixed
 * values, and gamut mapping against colorjs.io. Colors travel from OKLCH or stored sRGB components
 * through a resolver to components or CSS text. Wide-gamut results are still sRGB components,
 * possibly outside 0 to 1, so one comparison serves both target spaces. The paint tests also fix
 * the precedence between a color in plugin data and the paint's own.
 */
import ReferenceColor from 'colorjs.io'
import { expect, test } from 'vitest'
import { closeTo, graphFixture, RED, redFills } from '../testing/graph-fixture'
import { seededRandom } from '../testing/seeded-random'
import { convertNodePaintColorSpace } from './convert-color-space'
import { colorToHex, toCssRgb } from './css-color'
import {
  cssColorText,
  fillColorResolution,
  resolveOklchColor,
  srgbToOkhcl,
  strokeColorResolution,
} from './resolve-color'

test.each([
  ['srgb', 'srgb'],
  ['display-p3', 'p3'],
] as const)(
  'gamut mapping into %s agrees with an independent implementation',
  (colorSpace, space) => {
    const random = seededRandom(1)
    for (let sample = 0; sample < 500; sample++) {
      const [l, c, h] = [random.float(0.02, 0.98), random.float(0, 0.4), random.float(0, 360)]
      const reference = new ReferenceColor('oklch', [l, c, h])
      const { color, clipped } = resolveOklchColor({ l, c, h }, { colorSpace })
      // The epsilon equals the resolver's own gamut tolerance. With different tolerances, samples
      // close to the gamut boundary could be classified differently by the two sides.
      expect(clipped).toBe(!reference.inGamut(space, { epsilon: 1e-6 }))
      const mapped = reference.toGamut({ space, method: 'css' })
      expect(mapped.deltaEOK(new ReferenceColor('srgb', [color.r, color.g, color.b]))).toBeLessThan(
        0.001,
      )
    }
  },
)

test('pure red is not clipped, and lightness out of range gives white and black', () => {
  const resolve = (color: { l: number; c: number; h: number }) =>
    resolveOklchColor(color, { documentColorSpace: 'srgb' })
  expect(resolve(srgbToOkhcl(RED))).toMatchObject({ clipped: false, cssColor: 'rgb(255, 0, 0)' })
  // Lightness 1.2 is clamped to 1 before mapping. Chroma 0.2 is out of gamut at that lightness, so
  // mapping has to remove it to reach white.
  expect(resolve({ l: 1.2, c: 0.2, h: 0 }).cssColor).toBe('rgb(255, 255, 255)')
  expect(resolve({ l: -0.1, c: 0.2, h: 0 }).cssColor).toBe('rgb(0, 0, 0)')
})

test('a paint takes its color from the first valid okhcl entry of its kind and index', () => {
  const entry = (value: string) => ({ pluginId: 'tessaline', key: 'okhcl', value })
  const data = (fields: object) =>
    entry(
      JSON.stringify({
        version: 1,
        kind: 'fill',
        index: 0,
        color: { l: 0, c: 0, h: 0 },
        ...fields,
      }),
    )
  // The first value is broken JSON and the second has an unsupported version, so both are skipped.
  // In the third, the invalid alpha alone is discarded, which leaves a valid white that wins over
  // the black after it.
  const node = {
    pluginData: [
      entry('{'),
      data({ version: 2 }),
      data({ color: { l: 1, c: 0, h: 0, a: 'half' } }),
      data({}),
    ],
  }
  expect(fillColorResolution({ color: RED }, 0, node)).toMatchObject({
    sourceSpace: 'oklch',
    targetSpace: 'display-p3',
    color: closeTo({ r: 1, g: 1, b: 1, a: 1 }),
  })
  expect(fillColorResolution({ color: RED }, 1, node)).toMatchObject({
    sourceSpace: 'srgb',
    color: RED,
  })
  // The entries are all of kind "fill", so a stroke with the same index keeps its own color.
  expect(strokeColorResolution({ color: RED }, 0, node).color).toEqual(RED)
})

test('colors are formatted as CSS and hex strings', () => {
  const translucent = { ...RED, a: 0.5 }
  expect(cssColorText(translucent, { colorSpace: 'srgb', documentColorSpace: 'display-p3' })).toBe(
    'rgba(255, 0, 0, 0.5)',
  )
  expect(cssColorText(translucent)).toBe('color(display-p3 0.917488 0.200287 0.138561 / 0.5)')
  // Alpha is rounded to three decimals before the form is chosen: 0.9999 becomes 1 and gives the
  // opaque form.
  expect([toCssRgb(translucent), toCssRgb({ ...RED, a: 0.9999 })]).toEqual([
    'rgba(255,0,0,0.5)',
    'rgb(255,0,0)',
  ])
  // Alpha 0.5 becomes 127.5, rounded to 128, or 80 in hex. Out-of-range channels are clamped, and
  // 0.04 becomes 10.2, then 10, or 0A.
  expect([colorToHex(translucent), colorToHex({ r: 2, g: -1, b: 0.04 })]).toEqual([
    '#FF000080',
    '#FF000A',
  ])
})

test('converting maps wide-gamut colors into sRGB and keeps the opacity of paints', () => {
  const fill = { ...redFills()[0]!, color: { r: 1.09, g: -0.22, b: -0.15, a: 1 }, opacity: 0.5 }
  const gradientStops = [{ color: fill.color, position: 0 }]
  const ownFills = [fill, { ...fill, type: 'GRADIENT_LINEAR' as const, gradientStops }]
  const node = graphFixture().add('TEXT', {
    fills: ownFills,
    styleRuns: [{ start: 0, length: 1, style: { fills: ownFills } }],
  })
  const { fills, styleRuns } = convertNodePaintColorSpace(node, 'srgb', 'convert')!
  const converted = closeTo(RED, 0.9)
  expect(fills).toMatchObject([
    { color: converted, opacity: 0.5 },
    { gradientStops: [{ color: converted }] },
  ])
  expect(styleRuns[0]!.style.fills).toEqual(fills)
  // The node passed in must keep its colors, since conversion works on copies.
  expect(fill.color.r).toBe(1.09)
  expect(convertNodePaintColorSpace(node, 'srgb', 'assign')).toBeNull()
})
