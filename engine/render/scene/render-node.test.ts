/*
 * Renders small scenes on a raster surface and checks the resulting pixels. Most cases sit in a
 * table that pairs a scene with SVG markup for the same picture, which Resvg rasterizes as the
 * reference. The others compare two frames of the same renderer, read colors at chosen points or
 * watch canvas calls. One renderer is shared by all tests while every draw builds a new scene
 * graph, so a test that changes the renderer itself must put it back. The helpers before the table
 * build nodes for one side and SVG fragments for the other around the same default box, which
 * keeps the two halves of a case aligned.
 */
import { Resvg } from '@resvg/resvg-js'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { FillPaint } from '../../document/records/paint'
import { fillGeometryFromNetwork } from '../paths/network-paths'
import { pathDataToVectorNetwork } from '../paths/parse-path-data'
import type { CanvasRenderer } from '../renderer/canvas-renderer'
import {
  BLACK,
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
  WHITE,
} from '../testing/scene-fixture'
import type { OverlayState } from './overlay-state'

/**
 * Side of the square surface and of the SVG. It can't change alone: the fixtures are centered on
 * (60, 60), and TURN mirrors by moving 120 to the right.
 */
const SIZE = 120
/** The two rasterizers anti-alias edges a little differently. */
const CHANNEL_TOLERANCE = 48
/**
 * Out of 14,400 pixels, so about 0.2 percent.
 */
const MAX_DIFFERENT_PIXELS = 30
/**
 * Mean over all channel values on the 0–255 scale. It catches a faint error over a large area,
 * which the per-pixel tolerance lets through: the 80 × 60 box being off by 10 in three channels
 * gives 144,000 / 57,600 = 2.5.
 */
const MAX_MEAN_DIFFERENCE = 0.9

/**
 * Assigned only once the tests start, whereas the scene table is built when the module loads.
 * Table entries may therefore build node specs and paths but must not draw.
 */
let renderer: CanvasRenderer
beforeAll(async () => {
  renderer = await createRasterRenderer(SIZE)
})
afterAll(() => renderer.destroy())

/** 40 × 40: red, with the top right quarter blue. */
const IMAGE = encodePng(40, 40, (x, y) => (x >= 20 && y < 20 ? [0, 0, 255, 255] : [255, 0, 0, 255]))

function draw(...specs: NodeSpec[]): Uint8Array {
  return drawWith({}, ...specs)
}

/**
 * Registers the images that the fills refer to by hash. 'broken' keeps just the first 12 bytes of
 * the PNG, its signature and the length of the first chunk, and 'empty' has no bytes, so neither
 * can be decoded. The hash 'missing' is left out on purpose, as a case needs one without an entry.
 */
function drawWith(overlay: OverlayState, ...specs: NodeSpec[]): Uint8Array {
  const { graph, pageId } = createScene(...specs)
  graph.images.set('image', IMAGE).set('broken', IMAGE.slice(0, 12)).set('empty', new Uint8Array())
  renderer.pageId = pageId
  renderer.render(graph, new Set(), overlay, -1, overlay.nodeEditState ? 'full' : 'scene')
  return framePixels(renderer)
}

/**
 * Spans 20–100 by 30–90 and so has its center at (60, 60), the pivot used in TURN. The SVG
 * fragments repeat these numbers literally.
 */
const BOX = { x: 20, y: 30, width: 80, height: 60 }
const box = (fields: Partial<NodeSpec> = {}): NodeSpec => ({
  type: 'RECTANGLE',
  ...BOX,
  fills: [fill(RED)],
  ...fields,
})
/**
 * With its origin at 0, a group of the full surface size also turns about (60, 60), so TURN
 * describes a turned group as well as a turned box.
 */
const group = (children: NodeSpec[], fields: Partial<NodeSpec> = {}): NodeSpec => ({
  type: 'GROUP',
  width: SIZE,
  height: SIZE,
  children,
  ...fields,
})
/**
 * Passing attributes replaces the red fill. An empty string leaves SVG's default black, which the
 * shadow cases use.
 */
const rect = (attributes = 'fill="red"') =>
  `<rect x="20" y="30" width="80" height="60" ${attributes}/>`
const path = (data: string, attributes = 'fill="red"') => `<path d="${data}" ${attributes}/>`
/**
 * SVG strokes are centered on the path. An inside stroke of 6 is thus expected as an outline of 12
 * clipped to the shape, which leaves the inner half; for plain boxes the path is inset by half the
 * width instead.
 */
const outline = (width: number, attributes = '') =>
  `fill="none" stroke="blue" stroke-width="${width}" ${attributes}`
/**
 * Takes the standard deviation, which the cases set to half the effect's radius: radius 8 pairs
 * with `blur(4)`. The region reaches 60 beyond the surface on every side so that shapes crossing
 * the edge still blur correctly. SVG filters work in linear RGB by default, which would give other
 * mixed colors, hence the explicit sRGB.
 */
const blur = (sigma: number) =>
  `<filter id="blur" filterUnits="userSpaceOnUse" x="-60" y="-60" width="240" height="240" color-interpolation-filters="sRGB"><feGaussianBlur stdDeviation="${sigma}"/></filter>`
const BLURRED = 'filter="url(#blur)"'
const STOPS = '<stop stop-color="red"/><stop offset="1" stop-color="blue"/>'
const IDENTITY = { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 }
/**
 * The transform takes gradient space to the unit square of the box. In the linear case, (0, 0)
 * goes to (0, 0.25) and (1, 0) to (0, 0.75), the y1 and y2 of its SVG; in the radial case, m02 of
 * 0.25 moves the center from 0.5 to 0.75. The black base color is in neither stop, so a gradient
 * drawn as a solid fill shows up.
 */
const gradient = (type: FillPaint['type'], transform = {}) =>
  fill(BLACK, {
    type,
    gradientStops: [
      { color: RED, position: 0 },
      { color: BLUE, position: 1 },
    ],
    gradientTransform: { ...IDENTITY, ...transform },
  })
/**
 * The single blue quarter reveals scale, crop and orientation. FILL on a 40 × 20 box shows image
 * rows 10–30, leaving 10 rows of blue. The CROP case selects x 22–38 and y 0–16 of the image,
 * which lies wholly in the blue quarter.
 */
const image = (fields: Partial<FillPaint> = {}) =>
  fill(BLACK, { type: 'IMAGE', imageHash: 'image', ...fields })
const vector = (data: string, fields: Partial<NodeSpec> = {}): NodeSpec => ({
  type: 'VECTOR',
  vectorNetwork: pathDataToVectorNetwork(data, 'EVENODD'),
  ...fields,
})
const geometry = (data: string) =>
  fillGeometryFromNetwork(pathDataToVectorNetwork(data), [
    { windingRule: 'NONZERO', commandsBlob: new Uint8Array() },
  ])
/**
 * The height of 80 makes a circle of radius 40 around (60, 60). Angles are in radians and run
 * clockwise on screen from the right, so π / 2 ends at the bottom. The inner radius is a fraction
 * of the outer one: 0.5 gives the 20 in HALF_RING.
 */
const arc = (endingAngle: number, innerRadius: number) =>
  box({
    type: 'ELLIPSE',
    y: 20,
    height: 80,
    arcData: { startingAngle: 0, endingAngle, innerRadius },
  })
/**
 * The two offsets differ so that swapped axes would be noticed. Fields passed in can replace the
 * offset.
 */
const shadow = (fields = {}) => effect('DROP_SHADOW', { offset: { x: 8, y: 10 }, ...fields })
const TURNED = { rotation: 30, flipX: true }
/**
 * Same result as TURNED on the box. SVG applies the list from right to left, so the rotation comes
 * first and the mirroring about x = 60 second. The corner (20, 30) turns to about (40.4, 14) and
 * is mirrored to (79.6, 14). Swapping the two steps would reverse the sense of the rotation.
 */
const TURN = 'transform="translate(120 0) scale(-1 1) rotate(30 60 60)"'
/**
 * Both squares run in the same direction, so only the even-odd rule leaves the hole; nonzero
 * winding would fill it.
 */
const HOLED = 'M20 20H100V100H20ZM40 40H80V80H40Z'
const DIAMOND = 'M60 30L100 60L60 90L20 60Z'
const PIE = 'M60 60H100A40 40 0 0 1 60 100Z'
const HALF_RING = 'M100 60A40 40 0 0 1 20 60H40A20 20 0 0 0 80 60Z'
const ELLIPSE = '<ellipse cx="60" cy="60" rx="40" ry="30"'

const SHADOW = `<g transform="translate(8 10)">${rect('')}</g>`
/**
 * The sharp shadow comes first, then its blurred copy inside the box. The white rectangle between
 * them is needed because the blurred copy is translucent near its edges, where the sharp one would
 * otherwise show through.
 */
const BLURRED_SHADOW = `${blur(4)}<clipPath id="c">${rect()}</clipPath>${SHADOW}<g clip-path="url(#c)">${rect('fill="white"')}<g ${BLURRED}>${SHADOW}</g></g>`

/**
 * Maps a test name to one node or a list of siblings, and to the SVG body of the expected picture.
 * The body states the result, not the steps: opaque red under blue at 0.5 is written as purple,
 * and blue multiplied over red as black, but over the white page as blue. An empty body expects a
 * blank page. Ids such as "c" and "g" may recur between cases, since each body becomes its own
 * document, but must be unique within one.
 */
const scenes: Record<string, [NodeSpec | NodeSpec[], string]> = {
  'fill opacity replaces the alpha of the color': [
    box({
      fills: [
        fill({ ...RED, a: 0.1 }),
        fill(BLUE, { opacity: 0.5 }),
        fill(BLACK, { visible: false }),
      ],
    }),
    rect('fill="purple"'),
  ],
  'independent corners': [
    box({ independentCorners: true, topLeftRadius: 30, bottomRightRadius: 10 }),
    path('M50 30H100V80A10 10 0 0 1 90 90H20V60A30 30 0 0 1 50 30Z'),
  ],
  'fully smoothed corner': [
    box({ independentCorners: true, topRightRadius: 20, cornerSmoothing: 1 }),
    path('M20 30H60C78.856 30 88.284 30 94.142 35.858C100 41.716 100 51.144 100 70V90H20Z'),
  ],
  'smoothing yields to a radius that fills the side': [
    box({ cornerRadius: 80, cornerSmoothing: 0.6 }),
    rect('rx="30" fill="red"'),
  ],
  polygon: [box({ type: 'POLYGON', pointCount: 4 }), path(DIAMOND)],
  pie: [arc(Math.PI / 2, 0), path(PIE)],
  'half ring': [arc(Math.PI, 0.5), path(HALF_RING)],
  'full ring': [
    arc(2 * Math.PI, 0.5),
    '<circle cx="60" cy="60" r="30" fill="none" stroke="red" stroke-width="20"/>',
  ],
  'even-odd vector': [
    vector(HOLED, { fills: [fill(RED)] }),
    path(HOLED, 'fill="red" fill-rule="evenodd"'),
  ],
  'fills per region': [
    {
      type: 'VECTOR',
      fills: [fill(RED)],
      fillGeometry: [...geometry(DIAMOND), { ...geometry('M0 0H30V30Z')[0]!, fills: [fill(BLUE)] }],
    },
    path(DIAMOND) + path('M0 0H30V30Z', 'fill="blue"'),
  ],
  'linear gradient': [
    box({ fills: [gradient('GRADIENT_LINEAR', { m00: 0, m10: 0.5, m12: 0.25 })] }),
    `<linearGradient id="g" x2="0" y1=".25" y2=".75">${STOPS}</linearGradient>${rect('fill="url(#g)"')}`,
  ],
  'radial gradient': [
    box({ fills: [gradient('GRADIENT_RADIAL', { m02: 0.25 })] }),
    `<radialGradient id="g" cx=".75">${STOPS}</radialGradient>${rect('fill="url(#g)"')}`,
  ],
  'image FILL': [
    box({ width: 40, height: 20, fills: [image()] }),
    path('M20 30h40v20h-40Z') + path('M40 30h20v10h-20Z', 'fill="blue"'),
  ],
  'image FIT': [
    box({ height: 40, fills: [image({ imageScaleMode: 'FIT' })] }),
    path('M40 30h40v40h-40Z') + path('M60 30h20v20h-20Z', 'fill="blue"'),
  ],
  'image CROP': [
    box({
      fills: [
        image({
          imageScaleMode: 'CROP',
          imageTransform: { ...IDENTITY, m00: 0.4, m11: 0.4, m02: 0.55 },
        }),
      ],
    }),
    rect('fill="blue"'),
  ],
  'image TILE': [
    box({ height: 20, fills: [image({ imageScaleMode: 'TILE' })] }),
    path('M20 30h80v20h-80Z') + path('M40 30h20v20h-20ZM80 30h20v20h-20Z', 'fill="blue"'),
  ],
  'fills that cannot be drawn are skipped': [
    box({
      fills: [
        fill(RED),
        ...['broken', 'empty', 'missing'].map((imageHash) => image({ imageHash })),
        fill(BLUE, { type: 'GRADIENT_LINEAR' }),
      ],
    }),
    rect(),
  ],
  pattern: [
    [
      box({ id: 'tile', visible: false, width: 10, height: 15 }),
      box({
        fills: [
          fill(BLUE, {
            type: 'PATTERN',
            sourceNodeId: 'tile',
            scale: 2,
            patternSpacing: { x: 1, y: 1 },
          }),
        ],
      }),
    ],
    path('M20 30h20v30h-20ZM60 30h20v30h-20Z'),
  ],
  'circular patterns end in a solid color': [
    [
      box({ id: 'a', fills: [fill(BLUE, { type: 'PATTERN', sourceNodeId: 'b' })] }),
      box({ id: 'b', visible: false, fills: [fill(RED, { type: 'PATTERN', sourceNodeId: 'c' })] }),
      box({ id: 'c', visible: false, fills: [fill(RED, { type: 'PATTERN', sourceNodeId: 'b' })] }),
    ],
    rect(),
  ],
  'inside stroke': [
    box({ fills: [], strokes: [stroke(10, { align: 'INSIDE' })] }),
    path('M25 35H95V85H25Z', outline(10)),
  ],
  'outside stroke': [
    box({ fills: [], strokes: [stroke(10, { align: 'OUTSIDE' })] }),
    path('M15 25H105V95H15Z', outline(10)),
  ],
  'inside stroke of a ring segment': [
    { ...arc(Math.PI, 0.5), fills: [], strokes: [stroke(6, { align: 'INSIDE' })] },
    `<clipPath id="c">${path(HALF_RING)}</clipPath>${path(HALF_RING, outline(12, 'clip-path="url(#c)"'))}`,
  ],
  'inside stroke of a polygon': [
    box({ type: 'POLYGON', pointCount: 4, fills: [], strokes: [stroke(6, { align: 'INSIDE' })] }),
    `<clipPath id="c">${path(DIAMOND)}</clipPath>${path(DIAMOND, outline(12, 'clip-path="url(#c)"'))}`,
  ],
  'odd dash list, then a solid stroke': [
    [
      box({ fills: [], strokes: [stroke(4, { dashPattern: [10] })] }),
      box({ type: 'LINE', y: 10, height: 0, strokes: [stroke(4)] }),
    ],
    rect(outline(4, 'stroke-dasharray="10"')) + path('M20 10H100', outline(4)),
  ],
  'one border': [
    box({
      strokes: [stroke(1, { align: 'INSIDE' })],
      independentStrokeWeights: true,
      borderBottomWeight: 6,
    }),
    rect() + path('M20 87H100', outline(6)),
  ],
  'slanted, rotated line': [
    box({
      type: 'LINE',
      fills: [],
      rotation: 30,
      strokes: [stroke(8, { align: 'INSIDE', cap: 'ROUND' })],
    }),
    path('M20 30L100 90', outline(8, 'stroke-linecap="round" transform="rotate(30 60 60)"')),
  ],
  'open vector stroke': [
    vector('M10 60C40 0 80 120 110 60', { strokes: [stroke(6)] }),
    path('M10 60C40 0 80 120 110 60', outline(6)),
  ],
  'inside stroke of a closed vector': [
    vector(DIAMOND, { strokes: [stroke(6, { align: 'INSIDE' })] }),
    `<clipPath id="c">${path(DIAMOND)}</clipPath>${path(DIAMOND, outline(12, 'clip-path="url(#c)"'))}`,
  ],
  'the stroke of a vector with an open subpath is centered': [
    vector('M20 20H60V60H20ZM80 20V100', { strokes: [stroke(6, { align: 'INSIDE' })] }),
    path('M20 20H60V60H20ZM80 20V100', outline(6)),
  ],
  'branches beside a region are stroked and not filled': [
    {
      type: 'VECTOR',
      vectorNetwork: {
        ...pathDataToVectorNetwork('M20 20H60V60ZM20 100H100V20M60 60H100V100H60'),
        regions: [{ windingRule: 'NONZERO', loops: [[0, 1, 2]] }],
      },
      fills: [fill(RED)],
      strokes: [stroke(8)],
    },
    path('M20 20H60V60Z') + path('M20 20H60V60ZM20 100H100V20M60 60H100V100H60', outline(8)),
  ],
  'dashes run around the corners of every subpath': [
    vector('M15 15H50V105H15ZM70 15H105V105H70Z', {
      strokes: [stroke(8, { dashPattern: [40, 20] })],
    }),
    path('M15 15H50V105H15ZM70 15H105V105H70Z', outline(8, 'stroke-dasharray="40 20"')),
  ],
  'dashes follow the center line of a band': [
    vector('M10 50H40H80H110V60H80H40H10Z', { strokes: [stroke(4, { dashPattern: [20, 20] })] }),
    path('M10 55H110', outline(4, 'stroke-dasharray="20"')),
  ],
  'section ignores its radius': [
    box({ type: 'SECTION', cornerRadius: 20 }),
    rect('rx="5" fill="red"'),
  ],
  'clipping frame': [
    box({
      type: 'FRAME',
      clipsContent: true,
      cornerRadius: 20,
      fills: [],
      children: [box({ x: -10, y: -10, width: 200, height: 200 })],
    }),
    rect('rx="20" fill="red"'),
  ],
  'layout columns': [
    box({
      layoutGrids: [
        {
          pattern: 'COLUMNS',
          alignment: 'STRETCH',
          count: 2,
          gutterSize: 20,
          offset: 10,
          color: BLUE,
        },
        { pattern: 'GRID' },
      ],
    }),
    rect() + path('M30 30h20v60h-20ZM70 30h20v60h-20Z', 'fill="blue"'),
  ],
  'group opacity over rotated, flipped content': [
    group([box(TURNED), box({ fills: [fill(BLUE)], width: 30 })], {
      opacity: 0.5,
      width: 10,
      height: 10,
    }),
    `<g opacity=".5">${rect(`fill="red" ${TURN}`)}${path('M20 30h30v60h-30Z', 'fill="blue"')}</g>`,
  ],
  'opacity inside a rotated parent': [
    group([box({ opacity: 0.5 })], TURNED),
    rect(`fill="red" opacity=".5" ${TURN}`),
  ],
  'blend modes of nodes and fills': [
    [
      box(),
      box({ x: 60, width: 50, blendMode: 'MULTIPLY', fills: [fill(BLUE)] }),
      box({ width: 20, fills: [fill(BLUE, { blendMode: 'SCREEN' })] }),
    ],
    path('M20 30h20v60h-20Z', 'fill="#f0f"') +
      path('M40 30h20v60h-20Z') +
      path('M60 30h40v60h-40Z', 'fill="black"') +
      path('M100 30h10v60h-10Z', 'fill="blue"'),
  ],
  'a rotated mask, a second group and a mask without content': [
    group([
      box({ isMask: true, ...TURNED }),
      box({ x: 0, y: 0, width: SIZE, height: SIZE }),
      box({ isMask: true, x: 0, y: 0, width: 10, height: 10 }),
      box({ isMask: true, x: 110, y: 0, width: 10, height: 10 }),
      box({ x: 0, y: 0, width: SIZE, fills: [fill(BLUE)] }),
      box({ isMask: true }),
    ]),
    rect(`fill="red" ${TURN}`) + path('M0 0h10v10h-10ZM110 0h10v10h-10Z', 'fill="blue"'),
  ],
  'the children of a group form the mask': [
    group([
      group([box(TURNED), box({ x: 0, y: 0, width: 10, height: 10 })], {
        isMask: true,
        opacity: 0.5,
      }),
      box({ x: 0, y: 0, width: SIZE, height: SIZE, fills: [fill(BLUE)] }),
    ]),
    rect(`fill="blue" ${TURN}`) + path('M0 0h10v10h-10Z', 'fill="blue"'),
  ],
  'luminance mask': [
    group([
      box({
        type: 'ELLIPSE',
        isMask: true,
        maskType: 'LUMINANCE',
        fills: [fill({ r: 0.5, g: 0.5, b: 0.5, a: 1 })],
      }),
      box(),
    ]),
    `${ELLIPSE} fill="red" opacity=".5"/>`,
  ],
  'a stroke of weight 0 is not drawn': [box({ fills: [], strokes: [stroke(0)] }), ''],
  'translucent, blurred, spread drop shadow': [
    box({
      cornerRadius: 10,
      effects: [shadow({ color: { ...BLACK, a: 0.5 }, radius: 8, spread: 4 })],
    }),
    `${blur(4)}<rect x="24" y="36" width="88" height="68" rx="14" fill-opacity=".5" ${BLURRED}/>${rect('rx="10" fill="red"')}`,
  ],
  'a stroke casts a hollow shadow': [
    box({ fills: [], strokes: [stroke(4, { align: 'INSIDE' })], effects: [shadow()] }),
    `<g transform="translate(8 10)">${path('M22 32H98V88H22Z', 'fill="none" stroke="black" stroke-width="4"')}</g>${path('M22 32H98V88H22Z', outline(4))}`,
  ],
  'a clipping frame casts the shadow of what it shows': [
    box({
      type: 'FRAME',
      clipsContent: true,
      fills: [],
      effects: [shadow({ radius: 4 })],
      children: [box({ x: 40, y: 30, width: 200, height: 200 })],
    }),
    `${blur(2)}${path('M68 70h40v30h-40Z', BLURRED)}${path('M60 60h40v30h-40Z')}`,
  ],
  'shadows of a pie': [
    {
      ...arc(Math.PI / 2, 0),
      effects: [shadow(), effect('INNER_SHADOW', { color: BLUE, offset: { x: 10, y: 0 } })],
    },
    path('M68 70H108A40 40 0 0 1 68 110Z', '') +
      path(PIE) +
      `<clipPath id="c">${path(PIE)}</clipPath>` +
      path(
        'M0 0H120V120H0ZM70 60H110A40 40 0 0 1 70 100Z',
        'fill="blue" fill-rule="evenodd" clip-path="url(#c)"',
      ),
  ],
  'shadows of a boolean operation': [
    box({
      type: 'BOOLEAN_OPERATION',
      booleanOperation: 'SUBTRACT',
      effects: [shadow()],
      children: [
        box({ x: 0, y: 0, width: 60, height: 40 }),
        box({ x: 20, y: 10, width: 20, height: 20 }),
      ],
    }),
    path('M28 40h60v40h-60ZM48 50v20h20v-20Z', '') + path('M20 30h60v40h-60ZM40 40v20h20v-20Z'),
  ],
  'spread shadow of a polygon': [
    box({ type: 'POLYGON', pointCount: 4, effects: [shadow({ spread: 5 })] }),
    path(
      DIAMOND,
      'stroke="black" stroke-width="10" stroke-linejoin="round" transform="translate(8 10)"',
    ) + path(DIAMOND),
  ],
  'knocked-out shadow': [
    box({ fills: [], effects: [shadow({ showShadowBehindNode: false })] }),
    path('M100 40h8v60h-80v-10H100Z', ''),
  ],
  'unfilled containers cast the shadow of all that they show': [
    box({
      type: 'FRAME',
      fills: [],
      strokes: [stroke(4, { align: 'INSIDE' })],
      effects: [shadow()],
      children: [
        group([
          box({ x: 10, y: 10, width: 10, height: 10 }),
          box({ width: 50, fills: [], strokes: [stroke(4, { visible: false })] }),
          box({ x: 30, y: 10, width: 10, height: 10, isMask: true }),
          box({ x: 0, y: 0 }),
        ]),
      ],
    }),
    `<g transform="translate(8 10)">${path('M22 32H98V88H22Z', 'fill="none" stroke="black" stroke-width="4"')}${path('M30 40h10v10h-10ZM50 40h10v10h-10Z', '')}</g>${path('M22 32H98V88H22Z', outline(4))}${path('M30 40h10v10h-10ZM50 40h10v10h-10Z')}`,
  ],
  'a rotated, flipped child casts the shadow of its group': [
    group([box(TURNED)], { effects: [shadow()] }),
    `<g transform="translate(8 10)">${rect(TURN)}</g>${rect(`fill="red" ${TURN}`)}`,
  ],
  'inner shadow': [
    box({ effects: [effect('INNER_SHADOW', { offset: { x: 6, y: 4 }, radius: 6, spread: 2 })] }),
    `${blur(3)}${rect()}<clipPath id="c">${rect()}</clipPath><g clip-path="url(#c)">${path('M-20 -20H140V140H-20ZM28 36V92H104V36Z', BLURRED)}</g>`,
  ],
  'the inner shadow of a rotated, flipped child keeps its direction': [
    group([], {
      effects: [effect('INNER_SHADOW', { offset: { x: 10, y: 0 } })],
      children: [box({ rotation: 90, flipX: true, fills: [] })],
    }),
    path('M30 20h10v80h-10Z', ''),
  ],
  'layer blur of a rotated node': [
    box({
      ...TURNED,
      effects: [effect('LAYER_BLUR', { radius: 6 }), effect('LAYER_BLUR', { radius: 40 })],
    }),
    `${blur(3)}<g ${BLURRED}>${rect(`fill="red" ${TURN}`)}</g>`,
  ],
  'background blur of a translucent node': [
    [
      box({ x: 0, y: 0, width: 60, height: SIZE }),
      box({ fills: [], opacity: 0.5, effects: [effect('BACKGROUND_BLUR', { radius: 8 })] }),
    ],
    `${blur(4)}<clipPath id="c">${rect()}</clipPath>${path('M0 0H60V120H0Z')}<g clip-path="url(#c)" opacity=".5">${rect('fill="white"')}${path('M0 0H60V120H0Z', `fill="red" ${BLURRED}`)}</g>`,
  ],
  'background blur of the shadow listed before it': [
    box({ fills: [], effects: [shadow(), effect('BACKGROUND_BLUR', { radius: 8 })] }),
    BLURRED_SHADOW,
  ],
  'background blur of the shadow listed before it, in a layer': [
    box({
      fills: [],
      opacity: 0.99,
      effects: [shadow(), effect('BACKGROUND_BLUR', { radius: 8 })],
    }),
    BLURRED_SHADOW,
  ],
}

test.each(Object.entries(scenes))('matches its SVG: %s', (_name, [specs, body]) => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">${body}</svg>`
  // The bodies leave their background transparent, so white is set to match the page. They contain
  // no text, which makes loading system fonts needless.
  const expected = new Resvg(svg, {
    background: 'white',
    font: { loadSystemFonts: false },
  }).render().pixels
  // Wrapping and flattening accepts both a single spec and a list.
  const actual = draw(...[specs].flat())
  // If the reference had fewer channel values, the sum would become NaN and the mean check below
  // would fail, so a size mismatch can't pass unnoticed.
  const difference = actual.reduce(
    (sum, value, index) => sum + Math.abs(value - expected[index]!),
    0,
  )
  // Catches small but strong errors that the mean hides: 40 red pixels left white add 20,400 to
  // the sum, a mean of only 0.35, yet exceed the limit of 30.
  expect(countDifferentPixels(actual, expected, CHANNEL_TOLERANCE)).toBeLessThanOrEqual(
    MAX_DIFFERENT_PIXELS,
  )
  expect(difference / actual.length).toBeLessThan(MAX_MEAN_DIFFERENCE)
})

test.each(['DROP_SHADOW', 'INNER_SHADOW'] as const)(
  'the %s of a group follows a layer that is being rotated',
  (type) => {
    // The effect sits on the group while the rotation belongs to its child, so the group's shadow
    // has to be built from the previewed angle of a descendant.
    const effects = [effect(type, { offset: { x: 8, y: 10 } })]
    const scene = (rotation: number) => group([box({ id: 'child', rotation })], { effects })
    // The graph still stores rotation 0 here; only the overlay holds 60. The frame must equal one
    // whose stored rotation is 60, and a shadow built from the stored value would stay unrotated.
    const rotationPreview = { nodeId: 'child', angle: 60 }
    expect(
      countDifferentPixels(
        drawWith({ rotationPreview }, scene(0)),
        draw(scene(60)),
        CHANNEL_TOLERANCE,
      ),
    ).toBe(0)
  },
)

test("a text's shadow doesn't blur the whole canvas while a text is edited", () => {
  const text = box({ type: 'TEXT', text: 'Sale', effects: [shadow()] })
  // Spying on the prototype records the calls of whichever canvas object of that class the frame
  // draws to.
  const saveLayer = vi.spyOn(Object.getPrototypeOf(renderer.surface.getCanvas()), 'saveLayer')
  // Registered before drawing, so the spy is removed even when the expectation fails and doesn't
  // reach later tests through the shared renderer.
  onTestFinished(() => saveLayer.mockRestore())
  // No node has the id 'other', but any editing id makes `isVolatileOverlay` true, which is the
  // state under test.
  drawWith({ editingTextId: 'other' }, text)
  // Requires exactly one layer in the whole frame, with an array as its bounds. Null bounds would
  // let the layer cover the entire clip.
  expect(saveLayer.mock.calls.map(([_paint, bounds]) => bounds)).toEqual([expect.any(Array)])
})

test('a vector keeps its background blur while its vertices are edited', () => {
  const blurred = vector('M20 10H100V110H20Z', {
    id: 'vector',
    fills: [],
    effects: [effect('BACKGROUND_BLUR', { radius: 20 })],
  })
  // Repeats the vector's own path, so nothing has been edited yet and the blur should look the
  // same as without the edit state.
  const nodeEditState = {
    ...pathDataToVectorNetwork('M20 10H100V110H20Z'),
    nodeId: 'vector',
    selectedVertexIndices: new Set<number>(),
    selectedHandles: new Set<string>(),
    hoveredHandleInfo: null,
  }
  const scene = [box({ x: 0, y: 0, width: 60, height: SIZE }), blurred]
  // Row 60, columns 40 to 79, four bytes per pixel. The stretch crosses the red box's edge at 60,
  // where the blur is visible, and keeps away from the vector's outline at 20 and 100 and its
  // vertices at y 10 and 110, where editing marks may lie.
  const rowOf = (pixels: Uint8Array) => pixels.slice((60 * SIZE + 40) * 4, (60 * SIZE + 80) * 4)
  expect(rowOf(drawWith({ nodeEditState }, ...scene))).toEqual(rowOf(draw(...scene)))
})

test('a vector stroke is as smooth when zoomed in as one that is drawn large', () => {
  // A circle made of two half arcs, centered at r + weight on both axes. Radius 1.5 and weight 1
  // put the center at 2.5; at zoom 24 this becomes center 60, radius 36 and weight 24, exactly the
  // large ring. A curve flattened for zoom 1 and then enlarged would show corners and differ.
  const ring = (r: number, weight: number) =>
    vector(`M${weight} ${r + weight}a${r} ${r} 0 0 0 ${2 * r} 0a${r} ${r} 0 0 0 ${-2 * r} 0z`, {
      strokes: [stroke(weight)],
    })
  const large = draw(ring(36, 24))
  renderer.zoom = 24
  const zoomed = draw(ring(1.5, 1))
  // Reset before the expectation, since a failing one would leave the zoom at 24 for the tests
  // that follow.
  renderer.zoom = 1
  expect(countDifferentPixels(zoomed, large, CHANNEL_TOLERANCE)).toBe(0)
})

/**
 * The tests below sample fixed pixels, which hit the letters only with this font size and x.
 */
const text = (fields: Partial<NodeSpec>): NodeSpec => ({
  type: 'TEXT',
  text: 'HI',
  fontSize: 70,
  x: 10,
  ...fields,
})
/**
 * Styles the single letter at index `start`, counted from 0.
 */
const runWith = (start: number, fills: FillPaint[]) => ({ start, length: 1, style: { fills } })

/**
 * Both stops are blue, so the letter has one exact color to sample although it is painted as a
 * gradient. The red base color would give away a gradient that was ignored.
 */
const BLUE_GRADIENT = fill(RED, {
  type: 'GRADIENT_LINEAR',
  gradientStops: [0, 1].map((position) => ({ color: BLUE, position })),
  gradientTransform: IDENTITY,
})
const HIDDEN = fill(BLACK, { visible: false })

// The columns are the test name, the text's fills, the second letter's fills and the expected
// colors of the three letters. Later fills lie on top, so blue followed by red reads as red.
test.each<[string, FillPaint[], FillPaint[], string[]]>([
  ['a gradient on one letter', [fill(RED)], [BLUE_GRADIENT], ['red', 'blue', 'blue']],
  ['a colored letter in a gradient', [BLUE_GRADIENT], [fill(RED)], ['blue', 'red', 'blue']],
  ['a colored letter in hidden text', [HIDDEN], [fill(RED)], ['white', 'red', 'blue']],
  ['a hidden letter', [fill(RED)], [HIDDEN], ['red', 'white', 'blue']],
  ['two fills', [fill(BLUE), fill(RED)], [fill(RED), BLUE_GRADIENT], ['red', 'blue', 'blue']],
])('%s is drawn with its own fills', (_, fills, ownFills, colors) => {
  // The last letter has its own blue run in every case, which shows that the second letter's fills
  // end with that letter.
  const styleRuns = [runWith(1, ownFills), runWith(2, [fill(BLUE)])]
  const pixels = draw(text({ text: 'III', fills, styleRuns }))
  const names: Record<string, string> = {
    '255,0,0': 'red',
    '0,0,255': 'blue',
    '255,255,255': 'white',
  }
  // Matches exact colors only; a blended edge pixel or an unexpected black gives undefined and
  // fails.
  const colorAt = (x: number) =>
    names[
      pixels
        .subarray((50 * SIZE + x) * 4)
        .slice(0, 3)
        .join()
    ]
  // The points are 19 apart, one in the stem of each I.
  expect([19, 38, 57].map(colorAt)).toEqual(colors)
})

describe('text effects', () => {
  test('hidden letters cast no shadow', () => {
    const effects = [shadow({ color: BLUE })]
    const styleRuns = [runWith(0, [fill(RED)])]
    expect(
      countDifferentPixels(
        draw(text({ fills: [HIDDEN], styleRuns, effects })),
        draw(text({ text: 'H', fills: [fill(RED)], effects })),
        CHANNEL_TOLERANCE,
      ),
    ).toBe(0)
  })

  test('a drop shadow is the opaque text, moved, whatever was drawn before', () => {
    // White at 0.1 over the white page changes nothing visible, so the second frame can omit the
    // box. It is drawn just before the text, however, and a shadow that took over its opacity
    // would come out faint.
    const faintBox = box({ fills: [fill(WHITE, { opacity: 0.1 })] })
    const shadowed = draw(faintBox, text({ fills: [], effects: [shadow({ color: BLUE })] }))
    expect(
      countDifferentPixels(
        shadowed,
        draw(text({ x: 18, y: 10, fills: [fill(BLUE)] })),
        CHANNEL_TOLERANCE,
      ),
    ).toBe(0)
  })

  test('an inner shadow covers the glyphs except where the moved glyphs lie', () => {
    const inner = effect('INNER_SHADOW', { color: BLUE, offset: { x: 0, y: 10 } })
    const pixels = draw(text({ text: 'I', fills: [fill(RED)], effects: [inner] }))
    // Column 19 runs through the stem of the I.
    const colorAt = (y: number) => [...pixels.subarray((y * SIZE + 19) * 4).slice(0, 3)]
    // From top to bottom: above the letter, in its top strip that the copy moved down by 10 leaves
    // uncovered, in the overlap where the red fill stays, and below the letter, where an inner
    // shadow must not reach.
    expect([10, 22, 50, 75].map(colorAt)).toEqual([
      [255, 255, 255],
      [0, 0, 255],
      [255, 0, 0],
      [255, 255, 255],
    ])
  })
})
