/*
 * Feeds short SVG texts to the parser and compares the sizes, paints and networks that come out,
 * then passes parsed results on to build nodes in a scene. Small string helpers assemble the
 * texts, so a case states just the attributes it is about. Many expectations match partially:
 * fields they don't list are not checked.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { closeTo } from '../../../document/testing/graph-fixture'
import { BLACK, BLUE, createScene, RED } from '../../testing/scene-fixture'
import { parseSvg } from './parse-svg'
import { createSvgFrame } from './svg-nodes'

const SQUARE = '<rect width="10" height="10"/>'

const svg = (content: string, attributes = '') => `<svg ${attributes}>${content}</svg>`
const square = (attributes: string) => `<rect width="10" height="10" ${attributes}/>`
/**
 * The default color is blue so that a fill taken from it differs from the black of an unreadable
 * color.
 */
const firstPath = (content: string) => parseSvg(svg(content), { defaultColor: 'blue' })?.paths[0]

// In the row with a 10 by 10 view box in 100 by 50, the smaller scale, 5, applies to both axes.
// The square becomes 50 wide and is centered at x (100 - 50) / 2 = 25.
test.each([
  ['', [24, 24], [0, 0, 10, 10]],
  ['width="100" height="50px"', [100, 50], [0, 0, 10, 10]],
  ['width="100%" height="50px" viewBox="0 0 30 20"', [30, 20], [0, 0, 10, 10]],
  ['width="7" viewBox="-5,-5, 30 20"', [30, 20], [5, 5, 10, 10]],
  ['width="100" height="50" viewBox="0 0 10 10"', [100, 50], [25, 0, 50, 50]],
  ['width="100" height="50" viewBox="0 0 0 10"', [100, 50], [0, 0, 10, 10]],
])('size and fit of <svg %s>', (attributes, size, bounds) => {
  // The line has no area, so its reach from -90 to 90 must not show in the content bounds.
  const line = '<path d="M-90 0H90"/>'
  const { width, height, contentBounds } = parseSvg(svg(SQUARE + line, attributes))!
  expect([[width, height], Object.values(contentBounds)]).toEqual([size, bounds])
})

// "NONE" gives blue because that file has no paint at all; beside a red stroke, "none" leaves the
// fill empty. The empty "stroke:" declaration is skipped, and 1e999 overflows to infinity, which
// counts as no color.
test.each([
  ['', [{ color: BLUE }]],
  ['fill="NONE"', [{ color: BLUE }]],
  ['fill="none" stroke="red"', []],
  ['fill="lime" style="fill : red ! important; stroke:"', [{ color: RED }]],
  ['fill="rgb(255 0 0 / 25%)"', [{ color: RED, opacity: 0.25 }]],
  ['fill="transparent"', [{ color: BLACK, opacity: 0 }]],
  ['fill="url(#missing)"', [{ type: 'SOLID', color: BLACK, opacity: 1 }]],
  ['fill="url(#missing) red"', [{ type: 'SOLID', color: RED }]],
  ['fill="url(#missing) none" stroke="red"', []],
  ['fill="currentColor" color="red"', [{ color: RED }]],
  ['fill-opacity="0"', [{ opacity: 0 }]],
  ['fill="rgb(1px 2 3)"', [{ color: BLACK }]],
  ['fill="rgb(1e999 0 0)"', [{ color: BLACK }]],
])('fills of <rect %s>', (attributes, fills) => {
  // Arrays must have equal lengths to match, so an empty list asserts that there is no fill.
  expect(firstPath(square(attributes))?.fills).toMatchObject(fills)
})

test('a stroke is inherited, scaled by the fit, and takes its alpha as opacity', () => {
  // The fit scales by 48 / 24 = 2, so a width of 3 becomes a weight of 6. "arcs" is not a known
  // join and becomes a miter.
  const style = 'stroke="#f008" stroke-width="3px" stroke-linecap="square" stroke-linejoin="arcs"'
  const text = svg(`<g ${style}>${SQUARE}</g>`, 'width="48" height="48" viewBox="0 0 24 24"')
  expect(parseSvg(text)?.paths[0]?.strokes).toMatchObject([
    { color: RED, opacity: 0x88 / 255, weight: 6, cap: 'SQUARE', join: 'MITER' },
  ])
})

test('a stroke takes the most opaque color of its gradient, or its fallback', () => {
  // The first stop is transparent, and red and the default black are both opaque, so the earlier
  // of these, red, must win.
  const stops = ['stop-opacity="0"', 'stop-color="red"', ''].map((color) => `<stop ${color}/>`)
  const gradient = `<linearGradient id="g">${stops.join('')}</linearGradient>`
  const strokesOf = (paint: string) => firstPath(gradient + square(`stroke="${paint}"`))?.strokes
  expect(strokesOf('url(#g) blue')).toMatchObject([{ color: RED }])
  expect(strokesOf('url(#missing) none')).toEqual([])
})

test('a default linear gradient has the identity transform, and no stop lies before the previous one', () => {
  // The offset of -1 is raised to 0.8, the one before it. The default line spans the full width at
  // y 0, so dx is 1 and dy is 0, which gives the identity.
  const stops = '<stop offset="80%" stop-color="red"/><stop offset="-1" stop-opacity=".5"/>'
  const gradient = `<linearGradient id="g">${stops}</linearGradient>`
  expect(
    firstPath(`${gradient}<rect width="100" height="50" fill="url( '#g' ) #000"/>`)?.fills,
  ).toEqual([
    expect.objectContaining({
      gradientTransform: closeTo({ m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 }),
      gradientStops: [
        { position: 0.8, color: RED },
        { position: 0.8, color: { ...BLACK, a: 0.5 } },
      ],
    }),
  ])
})

// One bad function discards the whole list: in the first case "scale(2)" has no effect either.
test.each(['scale(2) spin(3)', 'scale(1 2 3)', 'translate(5px)', 'scale(2'])(
  'the transform "%s" is ignored with a warning',
  (transform) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    // Registered before the assertions, so the console is restored even when one fails.
    onTestFinished(() => warn.mockRestore())
    expect(firstPath(square(`transform="${transform}"`))).toEqual(firstPath(SQUARE))
    expect(warn.mock.calls).toEqual([
      ['Ignoring unsupported SVG transform:', transform, expect.any(Error)],
    ])
  },
)

test('circular references terminate, and path data is kept up to its first error', () => {
  // The path appears once directly and once through the reference inside its own group, where the
  // repetition stops. The element that refers to itself adds nothing. Each copy keeps the segments
  // of H5 and V5.
  const cycle = '<g id="a"><path d="M0 0H5V5 L oops"/><use href="#a"/></g><use id="b" href="#b"/>'
  const { paths } = parseSvg(svg(cycle))!
  expect(paths.map(({ vectorNetwork }) => vectorNetwork.segments.length)).toEqual([2, 2])
})

describe('broken and hostile files give no result', () => {
  /** `leaf`, referenced 10 ** levels times. */
  function multiplied(leaf: string, levels: number): string {
    // Each level refers to the one below ten times, so 12 levels stand for 10 ** 12 leaves in a
    // short text.
    let defs = `<g id="n0">${leaf}</g>`
    for (let level = 1; level <= levels; level++)
      defs += `<g id="n${level}">${`<use href="#n${level - 1}"/>`.repeat(10)}</g>`
    return `<defs>${defs}</defs><use href="#n${levels}"/>`
  }
  // At 16 characters a stop, one use costs 80,000, so 10,000 uses would need 800 million, far
  // beyond the budget.
  const manyStops = `<linearGradient id="g">${'<stop/>'.repeat(5000)}</linearGradient>`

  // Null is reached by several routes: unreadable XML, no shapes left, an exhausted budget or
  // depth limit, and numbers such as 1e308 that are finite in 64 bits but infinite in 32.
  test.each([
    ['empty text', ''],
    ['not XML', 'hello'],
    ['a truncated file', `<svg>${SQUARE}<g>`],
    ['an unknown entity', svg(`${SQUARE}&nope;`)],
    [
      'no drawable shape',
      svg(
        `<defs>${SQUARE}</defs><pattern>${SQUARE}</pattern><marker>${SQUARE}</marker><circle/><polygon points="1 2 3"/>`,
      ),
    ],
    [
      'only invisible shapes',
      svg(`<g opacity="0">${SQUARE}</g>${square('display="none"')}${square('style="opacity:0%"')}`),
    ],
    ['a size out of range', svg(SQUARE, 'width="1e308" height="1"')],
    ['a path out of range', svg('<path d="M-1e308 0L1e308 5L3 3Z"/>')],
    ['a stroke out of range', svg(square('stroke="red" stroke-width="1e308"'))],
    [
      'a gradient out of range',
      svg(`<radialGradient id="g" r="1e308"><stop/></radialGradient>${square('fill="url(#g)"')}`),
    ],
    ['nested references', svg(multiplied(SQUARE, 12))],
    ['references to a long path', svg(multiplied(`<path d="M0 0${'h1'.repeat(50_000)}"/>`, 4))],
    ['references to a long gradient', svg(manyStops + multiplied(square('fill="url(#g)"'), 4))],
    ['strokes with one', svg(manyStops + multiplied(square('stroke="url(#g)"'), 4))],
    ['deep nesting', svg(`${'<g>'.repeat(20_000)}${SQUARE}${'</g>'.repeat(20_000)}`)],
  ])('%s', (_name, text) => {
    expect(parseSvg(text)).toBeNull()
  })
})

describe('createSvgFrame', () => {
  test('merges neighbors that have only a fill', () => {
    const { graph, pageId } = createScene()
    // The first two squares merge and span 0 to 30. The stroked one separates them from the last,
    // which stays alone although it has only a fill. Names count paths rather than nodes, so "path
    // 2" is absent.
    const shapes = [SQUARE, square('x="20" fill="red"'), square('y="3" stroke="red"'), SQUARE]
    const frame = createSvgFrame(graph, pageId, parseSvg(svg(shapes.join('')))!)!
    expect(frame).toMatchObject({ name: 'SVG', width: 24, fills: [] })
    expect(graph.getChildren(frame.id)).toMatchObject([
      {
        name: 'path 1',
        width: 30,
        fillGeometry: [{ fills: [{ color: BLACK }] }, { fills: [{ color: RED }] }],
      },
      { name: 'path 3', y: 3, fillGeometry: [] },
      { name: 'path 4', fillGeometry: [] },
    ])
  })

  test('leaves no frame behind when no path has a point, or when adding throws', () => {
    const { graph, pageId } = createScene()
    expect(createSvgFrame(graph, pageId, parseSvg(svg('<path d="M1e999 0"/>'))!)).toBeNull()
    // A null path throws after the frame has been created, so the empty page at the end shows that
    // the frame was deleted again.
    const corrupt = { ...parseSvg(svg(SQUARE))!, paths: [null as never] }
    expect(() => createSvgFrame(graph, pageId, corrupt)).toThrow()
    expect(graph.getChildren(pageId)).toEqual([])
  })
})
