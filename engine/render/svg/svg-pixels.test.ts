// An independent SVG renderer is the reference for both import and export.
import { Resvg } from '@resvg/resvg-js'
import { afterAll, describe, expect, test } from 'vitest'
import { paintedBoundsOfNodes } from '../../document/geometry/visual-bounds'
import type { SceneGraph } from '../../document/graph/scene-graph'
import type { NodeId } from '../../document/records/node-id'
import type { FillPaint } from '../../document/records/paint'
import { pathDataToVectorNetwork } from '../paths/parse-path-data'
import {
  BLUE,
  countDifferentPixels,
  createRasterRenderer,
  createScene,
  effect,
  encodePng,
  fill,
  framePixels,
  type NodeSpec,
  RED,
  stroke,
} from '../testing/scene-fixture'
import { exportSvg } from './export/export-svg'
import { parseSvg } from './import/parse-svg'
import { createSvgFrame } from './import/svg-nodes'

/**
 * Both renderers must produce images of this size, because the pixels are compared by their
 * position in the buffer.
 */
const SIZE = 160
/**
 * Out of 255, per channel.
 */
const CHANNEL_TOLERANCE = 24
/** The two rasterizers anti-alias edges differently. */
const MAX_DIFFERENT_PIXELS = 150

/**
 * The tests share this renderer, so each one has to set the page and the pan again, which
 * pagePixels does.
 */
const renderer = await createRasterRenderer(SIZE)
afterAll(() => renderer.destroy())

/** The canvas, with the top-left corner of what the nodes paint at its origin. */
function canvasPixels(graph: SceneGraph, ids: NodeId[]): Uint8Array {
  // A shape painted from 7, 9 gives a pan of -7, -9. The export is compared at the origin, so the
  // canvas has to start there as well.
  const { minX, minY } = paintedBoundsOfNodes(graph, ids)!
  return pagePixels(graph, -minX, -minY)
}

/**
 * Without a pan the page origin is the top-left pixel, which is where the reference draws an SVG
 * that is placed at 0, 0.
 */
function pagePixels(graph: SceneGraph, panX = 0, panY = 0): Uint8Array {
  Object.assign(renderer, { pageId: graph.getPages()[0]?.id, panX, panY })
  // Each test brings another graph to the same renderer, so it has to be told before it draws.
  renderer.invalidateGraph(graph)
  // The empty set means that nothing is selected.
  renderer.render(graph, new Set())
  return framePixels(renderer)
}

function expectSameImage(svg: string, actual: Uint8Array): void {
  // An XML declaration may only stand at the very start of a document, and here the SVG is nested
  // in another one. The pattern removes the whole first line, so the declaration must not share
  // its line with the root element.
  const content = svg.replace(/^<\?xml.*/, '')
  // The outer SVG fixes the image size whatever size the inner one states. It also supplies the
  // default namespace, which the import cases leave out.
  const page = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">${content}</svg>`
  // White matches the page color that createRasterRenderer sets.
  const { pixels } = new Resvg(page, {
    background: 'white',
    font: { loadSystemFonts: false },
  }).render()
  // Two blank images would match, so the reference must show something. Opaque white has 255 in
  // all four channels, and only paint brings one below 200.
  expect(pixels.some((channel) => channel < 200)).toBe(true)
  // The limit is under 0.6% of the 25,600 pixels: enough for differing edges, too little for a
  // missing or misplaced shape.
  expect(countDifferentPixels(pixels, actual, CHANNEL_TOLERANCE)).toBeLessThan(MAX_DIFFERENT_PIXELS)
}

describe('an imported SVG matches the reference rendering', () => {
  // The first stop has no offset and so sits at 0.
  const STOPS = '<stop stop-color="red"/><stop offset="1" stop-color="blue" stop-opacity=".6"/>'
  // Far from square, so a gradient in bounding box units is scaled unevenly. Each case that uses
  // it must define the gradient "g".
  const WIDE = '<rect x="10" y="20" width="140" height="60" fill="url(#g)"/>'
  // Only 10 units across, so the result depends on how the viewBox is scaled to the canvas.
  const TWO_SHAPES = '<circle cx="5" cy="5" r="5"/><rect x="6" width="4" height="3" fill="red"/>'

  // Each case has a name, the content and, optionally, more attributes for the root. Shapes that
  // must stay hidden cover the whole canvas, so painting one by mistake can't go unnoticed. Of the
  // closed points, the one with the default butt cap paints nothing, while round and square caps
  // leave a dot 40 wide. In the zero-padded arc, "01050" reads as the flags 0 and 1 followed by
  // 050.
  test.each([
    [
      'basic shapes',
      `<rect x="5" y="5" width="80" height="40" rx="100" fill="teal"/>
       <rect x="95" y="5" width="50" height="40" ry="12" fill="hsl(30 100% 50%)"/>
       <ellipse cx="40" cy="80" rx="30" ry="20" fill="#c0f" stroke="#000" stroke-width="4"/>
       <polygon points="90,60 150,60 120,110"/>
       <polyline points="10 150 40 110 70 150" fill="none" stroke="red" stroke-width="6"
         stroke-linecap="round" stroke-linejoin="round"/>
       <line x1="90" y1="130" x2="150" y2="150" stroke="blue" stroke-width="8"/>`,
    ],
    [
      'curves, holes and alpha',
      `<path d="M10 10h90v90H10zm20 20h50v50H30z" fill-rule="evenodd"/>
       <path d="m60 120q20-90 40 0t40 0a30 20 20 0 1-60 20s-20 0-20-20z" fill="#ff000080"/>
       <circle cx="130" cy="30" r="25" fill="transparent"/>`,
    ],
    [
      'transforms and references',
      `<defs><path id="p" d="M0 0h40a20 20 0 0 1 0 40z" transform="skewX(10)"/></defs>
       <g transform="translate(20,10)rotate(15 40 40)" fill="green">
         <use href="#p" x="10" y="5"/>
         <use href="#p" y="70" transform="matrix(-1 0 0 1 120-4) skewY(5)" style="fill:orange"/>
       </g>`,
    ],
    [
      'filled subpaths without "z"',
      `<path d="M10 10h60v60h-60M25 25v30h30v-30z"/>
       <path d="M90 10h60v60h-60M105 25h30v30h-30" fill-rule="evenodd"/>
       <path d="M10 90h60v60h-60M90 90h60v60h-60z" fill="red" stroke="blue" stroke-width="10"/>`,
    ],
    ['a shape without paint', '<path d="M0 0h160v160H0z" fill="none"/><circle r="50"/>'],
    [
      'translucent strokes with their joins',
      `<g fill="none" stroke="#f008" stroke-width="16">
         <path d="M15 60V15h45v45"/>
         <path d="M90 15h50v45H90.0004zM15 120h110M100 95l25 25-25 25"/>
       </g>`,
    ],
    [
      'dots that are closed points',
      `<g fill="none" stroke="red" stroke-width="40">
         <path d="M30 30zM80 30h50" stroke-linecap="round"/>
         <path d="M30 110z" stroke-linecap="square"/><path d="M90 110z"/>
       </g>`,
    ],
    [
      'a stroke under a scale',
      '<path d="M300 300h900v900" transform="rotate(9) scale(.1)" fill="none" stroke="red" stroke-width="80"/>',
    ],
    ['a centered viewBox', TWO_SHAPES, 'viewBox="-2 0 20 10"'],
    ['a sliced viewBox', TWO_SHAPES, 'viewBox="0 0 12 8" preserveAspectRatio="xMaxYMin slice"'],
    ['a stretched viewBox', TWO_SHAPES, 'viewBox="0 0 20 10" preserveAspectRatio="none"'],
    ['a diagonal gradient', `<linearGradient id="g" y2="1">${STOPS}</linearGradient>${WIDE}`],
    [
      'a radial gradient',
      `<radialGradient id="g" cx="30%" r=".4">${STOPS}</radialGradient>${WIDE}`,
    ],
    [
      'gradients that inherit from others, with the colors in style attributes',
      `<linearGradient id="base"><stop style="stop-color:red"/><stop offset="1"
         style="stop-color:#00f;stop-opacity:.6"/></linearGradient>
       <linearGradient id="vertical" xlink:href="#base" x2="0" y2="1"/>
       <radialGradient id="g" href="#vertical" gradientTransform="translate(.2) scale(.6 1)"/>
       ${WIDE}<path d="M0 0h70v30h-70z" transform="translate(50 90) rotate(25)" fill="url(#vertical) #000"/>`,
      'xmlns:xlink="http://www.w3.org/1999/xlink"',
    ],
    [
      'hidden shapes, percentages, inherited colors and zero-padded numbers',
      `<rect width="100%" height="50%" fill="#ffd"/>
       <g color="teal"><circle cx="25%" cy="25%" r="10%" fill="currentColor"/></g>
       <g opacity="0"><rect width="160" height="160"/></g>
       <rect width="160" height="160" style="display:none"/>
       <g visibility="hidden"><rect width="160" height="160"/>
         <rect x="100" y="10" width="40" height="40" visibility="visible"/></g>
       <path d="M010 0100h0050v050zM90 0100a25 025 0 01050 0z"/>`,
    ],
    [
      'user space gradients in a merged vector',
      `<radialGradient id="g" gradientUnits="userSpaceOnUse" cx="40" cy="30" r="30"
         gradientTransform="rotate(20) scale(2 1)">${STOPS}</radialGradient>
       <linearGradient id="h" gradientUnits="userSpaceOnUse" x1="20" x2="60" y2="30">${STOPS}</linearGradient>
       ${WIDE}<rect width="70" height="60" transform="translate(30 90) scale(1.6 1)" fill="url(#h)"/>`,
    ],
  ])('%s', (_name, content, attributes = '') => {
    const svg = `<svg width="${SIZE}" height="${SIZE}" ${attributes}>${content}</svg>`
    const { graph, pageId } = createScene()
    // The assertions make a failed import end the test here instead of comparing an empty page.
    const frame = createSvgFrame(graph, pageId, parseSvg(svg)!)!
    // Checks the import alone: the original text against the imported nodes on the canvas.
    expectSameImage(svg, pagePixels(graph))
    // Checks the round trip: the export of those nodes against the same nodes on the canvas. An
    // import error doesn't show here, since both sides would share it.
    expectSameImage(exportSvg(graph, [frame.id])!, canvasPixels(graph, [frame.id]))
  })
})

describe('an exported scene looks like the canvas', () => {
  // Away from the origin, so that an export which forgets to move the nodes there doesn't match.
  const SHAPE = { x: 7, y: 9, width: 110, height: 60, fills: [fill(RED)] }
  // `as const` keeps the type a literal; as a plain string it wouldn't fit NodeSpec.
  const BOX = { ...SHAPE, type: 'RECTANGLE' } as const
  // A single rounded corner makes flips visible, which a plain rectangle would hide.
  const FLAG = { ...BOX, independentCorners: true, topLeftRadius: 30 }
  const SHADOW = effect('DROP_SHADOW', { radius: 12, offset: { x: 20, y: 30 } })
  // Blue, so that it stands out against the red fill.
  const INNER = effect('INNER_SHADOW', { color: BLUE, radius: 6, offset: { x: 8, y: 8 } })
  // The hash is the key under which the test below stores RAMP.
  const IMAGE = fill(RED, { type: 'IMAGE', imageHash: 'ramp' })
  // Half of each axis, thus a quarter of the area: 0 to 1 becomes 0.4 to 0.9 across and 0.1 to 0.6
  // down.
  const QUARTER = { m00: 0.5, m01: 0, m02: 0.4, m10: 0, m11: 0.5, m12: 0.1 }
  // Red grows to the right and green downwards, so a shifted, flipped or wrongly scaled image has
  // other colors. The highest value is 63 * 4 = 252, which still fits a byte.
  const RAMP = encodePng(64, 64, (x, y) => [x * 4, y * 4, 0, 255])
  // Two subpaths with four sides each. Indexes 4 to 7 belong to the inner one, so the case that
  // names only those in its loop leaves the outer one as an unfilled line.
  const FRAME_HOLE = pathDataToVectorNetwork('M0 0H110V60H0ZM20 20H90V40H20Z', 'EVENODD')

  // The paint's opacity and the stop's alpha multiply, to 0.8 * 0.5 = 0.4 at the last stop. The
  // transform also skews, so the bands aren't simply perpendicular to the gradient's line.
  const gradient = (type: FillPaint['type']) =>
    fill(RED, {
      type,
      opacity: 0.8,
      gradientTransform: { m00: 0.6, m01: -0.3, m02: 0.3, m10: 0.5, m11: 0.7, m12: 0 },
      gradientStops: [
        { position: 0.1, color: RED },
        { position: 1, color: { ...BLUE, a: 0.5 } },
      ],
    })
  // Angles are in radians: 2 is about 115 degrees, and 2 * Math.PI closes the ring.
  const arc = (endingAngle: number): NodeSpec => ({
    ...SHAPE,
    type: 'ELLIPSE',
    arcData: { startingAngle: 0, endingAngle, innerRadius: 0.5 },
  })

  // Several cases go past a limit on purpose: a corner radius of 100 or 999 on a height of 60, and
  // a child that starts at 50 and is 110 wide in a clipping frame of 110.
  test.each<[string, NodeSpec]>([
    ['a linear gradient', { ...BOX, fills: [gradient('GRADIENT_LINEAR')] }],
    ['a radial gradient', { ...BOX, fills: [gradient('GRADIENT_RADIAL')] }],
    ['a gradient on an arc', { ...arc(2), fills: [gradient('GRADIENT_RADIAL')] }],
    ['an image', { ...BOX, fills: [IMAGE] }],
    [
      'a cropped image',
      { ...BOX, fills: [{ ...IMAGE, imageScaleMode: 'CROP', imageTransform: QUARTER }] },
    ],
    ['a tiled image', { ...BOX, fills: [{ ...IMAGE, imageScaleMode: 'TILE' }] }],
    ['one large corner', { ...BOX, independentCorners: true, topLeftRadius: 100 }],
    [
      'borders with a weight per side',
      {
        ...BOX,
        independentStrokeWeights: true,
        borderTopWeight: 4,
        borderLeftWeight: 10,
        strokes: [stroke(4, { align: 'INSIDE' })],
      },
    ],
    ['an image on a star', { ...SHAPE, type: 'STAR', height: 110, fills: [IMAGE] }],
    ['a ring', arc(2 * Math.PI)],
    [
      'a branch beside a region',
      {
        ...SHAPE,
        type: 'VECTOR',
        vectorNetwork: {
          ...FRAME_HOLE,
          regions: [{ windingRule: 'NONZERO', loops: [[4, 5, 6, 7]] }],
        },
        strokes: [stroke(4)],
      },
    ],
    ['a hole', { ...SHAPE, type: 'VECTOR', vectorNetwork: FRAME_HOLE }],
    [
      'a pill with layered fills and a stroke',
      {
        ...BOX,
        cornerRadius: 999,
        fills: [fill(RED), fill(BLUE, { opacity: 0.3 })],
        strokes: [stroke(8, { opacity: 0.5 })],
      },
    ],
    ['a drop shadow', { ...BOX, effects: [SHADOW] }],
    ['a drop shadow and an inner shadow', { ...BOX, effects: [SHADOW, INNER] }],
    [
      'effects that SVG lacks',
      {
        ...BOX,
        effects: [effect('BACKGROUND_BLUR', { radius: 9 }), effect('NOISE', { radius: 9 })],
      },
    ],
    ['a blur', { ...BOX, effects: [effect('LAYER_BLUR', { radius: 20 })] }],
    ['a flipped, rotated node', { ...FLAG, rotation: 25, flipX: true }],
    [
      'a clipping frame',
      {
        ...SHAPE,
        type: 'FRAME',
        clipsContent: true,
        cornerRadius: 25,
        opacity: 0.7,
        children: [{ ...FLAG, x: 50, rotation: -20, flipY: true, fills: [fill(BLUE)] }],
      },
    ],
  ])('%s', (_name, spec) => {
    const { graph, ids } = createScene(spec)
    // Must come before both the export and the drawing, which need the image bytes. Cases without
    // an image fill are unaffected.
    graph.images.set('ramp', RAMP)
    expectSameImage(exportSvg(graph, ids)!, canvasPixels(graph, ids))
  })

  // The export gets only the child's id, yet has to place it with the rotation and flip of the
  // parent.
  test('a node listed without its flipped, rotated parent', () => {
    const children = [{ ...FLAG, rotation: 15 }]
    // Without fills the group paints nothing itself. The canvas draws the whole page, so a painted
    // parent would appear there but not in the export.
    const parent = { ...SHAPE, fills: [], rotation: 50, flipY: true, children }
    const { graph, ids } = createScene({ ...parent, type: 'GROUP' })
    // createScene returns only top-level ids, so the child's id comes from the graph.
    const { childIds } = graph.getNode(ids[0]!)!
    expectSameImage(exportSvg(graph, childIds)!, canvasPixels(graph, childIds))
  })
})
