/*
 * Checks the SVG export by building small scenes and looking at the resulting markup. The first
 * test pins a whole document, so a change in nesting, rounding or numbering shows up there, and
 * the others match only the fragment they are about. `svgOf` covers scenes that a spec describes
 * completely, while a test that has to add image data builds its scene itself.
 */
import { expect, test } from 'vitest'
import { parseXml } from '#xml-parser'
import type { FillPaint } from '../../../document/records/paint'
import { pngFile } from '../../testing/png-file'
import {
  BLUE,
  createScene,
  effect,
  fill,
  type NodeSpec,
  RED,
  stroke,
} from '../../testing/scene-fixture'
import { exportSvg, type SvgExportOptions } from './export-svg'

/**
 * The alpha sits in the color itself, apart from the opacity of a paint, so the tests can tell the
 * two apart.
 */
const HALF_RED = { ...RED, a: 0.5 }
/**
 * Without `as const` the type would widen to string and no longer fit a node spec.
 */
const BOX = { type: 'RECTANGLE', width: 100, height: 50 } as const
/**
 * The identity transform makes the gradient run from the left edge to the right, at 0% and 100%.
 * Only the first stop is translucent, so only that one gets a `stop-opacity`.
 */
const GRADIENT: FillPaint = fill(RED, {
  type: 'GRADIENT_LINEAR',
  gradientTransform: { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 },
  gradientStops: [
    { position: 0, color: HALF_RED },
    { position: 1, color: BLUE },
  ],
})

function svgOf(spec: NodeSpec, options?: SvgExportOptions): string | null {
  const { graph, ids } = createScene(spec)
  return exportSvg(graph, ids, options)
}

test('writes the expected markup for a small document', () => {
  // The run covers letters 2 to 7, which splits the word into "un", "believ" and "able". Its fill
  // is opaque, yet the opacity of 1 must be written, or the run would inherit 0.5 from the text.
  // Centering puts the anchor at 40, half the width of 80.
  const text: NodeSpec = {
    type: 'TEXT',
    y: 4,
    width: 80,
    text: 'unbelievable',
    textAlignHorizontal: 'CENTER',
    fills: [fill(BLUE, { opacity: 0.5 })],
    styleRuns: [{ start: 2, length: 6, style: { fontWeight: 700, fills: [fill(RED)] } }],
  }
  // A width of 10 / 3 gives a radius of 1.666…, which shows the rounding to 1.67. The arrow cap is
  // written as "butt", and the empty fill list as "none", since SVG would otherwise fill with
  // black.
  const dot: NodeSpec = {
    type: 'ELLIPSE',
    width: 10 / 3,
    height: 4,
    fills: [],
    strokes: [stroke(1, { cap: 'ARROW_LINES', join: 'BEVEL', dashPattern: [2, 1] })],
  }
  const hidden = { ...BOX, visible: false }
  // The frame's position of (10, 20) does not appear in the output. The shadow adds 4 on each
  // side, so the image measures 100 + 8 by 50 + 8 and the content is moved by (4, 4).
  const frame: NodeSpec = {
    ...BOX,
    type: 'FRAME',
    x: 10,
    y: 20,
    clipsContent: true,
    blendMode: 'COLOR_BURN',
    fills: [GRADIENT],
    effects: [effect('DROP_SHADOW', { radius: 4 })],
    children: [text, { type: 'GROUP', children: [dot, hidden] }],
  }
  // The ids share one counter, hence fx0, clip1 and grad2. The clip encloses the children but not
  // the frame's own rectangle, and the group, which has nothing to write, leaves no element
  // behind.
  expect(svgOf(frame)).toMatchInlineSnapshot(`
    "<?xml version="1.0" encoding="UTF-8"?>
    <svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="108" height="58" viewBox="0 0 108 58">
      <defs>
        <filter id="fx0" filterUnits="userSpaceOnUse" x="-9" y="-9" width="118" height="68" color-interpolation-filters="sRGB">
          <feDropShadow dx="0" dy="0" stdDeviation="2" flood-color="#000000" flood-opacity="1"/>
        </filter>
        <clipPath id="clip1">
          <rect width="100" height="50"/>
        </clipPath>
        <linearGradient id="grad2" x1="0%" y1="0%" x2="100%" y2="0%" gradientUnits="objectBoundingBox">
          <stop offset="0%" stop-color="#FF0000" stop-opacity="0.5"/>
          <stop offset="100%" stop-color="#0000FF"/>
        </linearGradient>
      </defs>
      <g transform="translate(4, 4)" style="mix-blend-mode: color-burn" filter="url(#fx0)">
        <rect width="100" height="50" fill="url(#grad2)"/>
        <g clip-path="url(#clip1)">
          <g transform="translate(0, 4)">
            <text x="40" y="14" font-family="Inter" font-size="14" fill="#0000FF" fill-opacity="0.5" text-anchor="middle">un<tspan font-weight="700" fill="#FF0000" fill-opacity="1">believ</tspan>able</text>
          </g>
          <ellipse cx="1.67" cy="2" rx="1.67" ry="2" fill="none" stroke="#0000FF" stroke-width="1" stroke-linecap="butt" stroke-linejoin="bevel" stroke-dasharray="2 1"/>
        </g>
      </g>
    </svg>"
  `)
  expect(svgOf(frame, { xmlDeclaration: false })).toMatch(/^<svg /)
  expect(svgOf(hidden)).toBeNull()
})

test('display-p3 writes each alpha once, inside the color', () => {
  const fills = [fill(RED, { opacity: 0.5 }), GRADIENT]
  const effects = [effect('DROP_SHADOW', { color: HALF_RED })]
  const svg = svgOf({ ...BOX, fills, effects }, { colorSpace: 'display-p3' })!
  // The three matches are the fill with its opacity of 0.5, the gradient's first stop and the
  // shadow. The blue stop is opaque and doesn't match.
  expect(svg.match(/color\(display-p3 [\d. ]+\/ 0\.5\)/g)).toHaveLength(3)
  expect(svg).not.toContain('opacity')
})

test('paints that cannot be written are left out, but not the stroke above them', () => {
  const fills = [
    fill(RED),
    fill(BLUE, { type: 'IMAGE', imageHash: 'missing' }),
    fill(BLUE, { type: 'GRADIENT_RADIAL' }),
    fill(BLUE, { type: 'NOISE' }),
  ]
  // The dot in the pattern stops at a line break, so each written rectangle would give its own
  // entry. A single entry shows that the three upper fills left nothing, and that the red fill and
  // the stroke share an element.
  expect(svgOf({ ...BOX, fills, strokes: [stroke(2)] })?.match(/<rect.*/g)).toEqual([
    '<rect width="100" height="50" fill="#FF0000" stroke="#0000FF" stroke-width="2"/>',
  ])
})

test('a cropped photo that was taken on its side is written upright', () => {
  const { graph, ids } = createScene({
    ...BOX,
    fills: [fill(RED, { type: 'IMAGE', imageHash: 'photo', imageScaleMode: 'CROP' })],
  })
  // The image has to be in the graph before the export looks up its hash.
  graph.images.set('photo', pngFile(6))
  expect(exportSvg(graph, ids)).toMatch(/<image .* width="1" height="2" /)
})

test('a style run is written with its own gradient, or without a fill', () => {
  // The index serves as the start, so the runs cover "a" and "b", and "c" keeps the red of the
  // text. The second run has only a hidden paint and needs an explicit "none", or it would inherit
  // that red.
  const styleRuns = [[GRADIENT], [fill(RED, { visible: false })]].map((fills, start) => ({
    start,
    length: 1,
    style: { fills },
  }))
  const svg = svgOf({ ...BOX, type: 'TEXT', text: 'abc', fills: [fill(RED)], styleRuns })
  expect(svg).toMatch(/<tspan fill="url\(#grad\d\)">a<.*<tspan fill="none">b</)
})

test('a hostile text and family name stay text', () => {
  const text = '</text><script>alert("&amp;")</script> ]]>'
  const fontFamily = `x" onload="alert(1)' <&`
  // The null character and the lone surrogate are not allowed in XML. The text is expected back
  // without them.
  const svg = svgOf({ type: 'TEXT', text: `${text}\0\ud800`, fontFamily })!
  // Parsing the output compares what a reader of the file gets, whatever escapes were used. The
  // "&amp;" in the text must come back as those five characters, so its ampersand has to be
  // escaped as well.
  const elements = Array.from(parseXml(svg)!.getElementsByTagName('*'))
  expect(elements.map(({ tagName }) => tagName)).toEqual(['g', 'text'])
  expect(elements[1]?.textContent).toBe(text)
  // The family name is quoted as in CSS, with a backslash before the quote mark inside it.
  expect(elements[1]?.getAttribute('font-family')).toBe(`'x" onload="alert(1)\\' <&'`)
})
