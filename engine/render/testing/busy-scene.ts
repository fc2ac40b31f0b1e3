/*
 * Builds a scene that mixes node types, paints, strokes, effects, a mask and a clipping frame on
 * one small page. The specs are constants at module level, and createBusyScene copies them into a
 * new graph on each call. Two links go by name and must stay in step: the pattern's source node
 * "tile" and the image "image".
 */
import type { FillPaint } from '../../document/records/paint'
import { pathDataToVectorNetwork } from '../paths/parse-path-data'
import {
  BLUE,
  createScene,
  effect,
  encodePng,
  fill,
  type NodeSpec,
  RED,
  stroke,
} from './scene-fixture'

/**
 * The last grid cell ends at 130, 124, which leaves room for shadows and blurs.
 */
export const BUSY_SCENE_SIZE = 160

const shadow = effect('DROP_SHADOW', { offset: { x: 3, y: 4 }, radius: 4, spread: 1 })
const inner = effect('INNER_SHADOW', { offset: { x: 2, y: 2 }, radius: 2 })
const gradient: FillPaint = fill(RED, {
  type: 'GRADIENT_ANGULAR',
  gradientStops: [
    { color: RED, position: 0 },
    { color: BLUE, position: 1 },
  ],
  gradientTransform: { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 },
})
/**
 * Top-level nodes get this size from createBusyScene; children must spread it themselves.
 */
const SMALL = { width: 30, height: 24 }

const NODES: NodeSpec[] = [
  {
    type: 'RECTANGLE',
    id: 'tile',
    fills: [gradient],
    effects: [shadow, inner],
    cornerRadius: 6,
    cornerSmoothing: 0.5,
  },
  {
    type: 'ELLIPSE',
    fills: [fill(RED, { type: 'PATTERN', sourceNodeId: 'tile', scale: 0.5 })],
    effects: [shadow],
  },
  {
    type: 'STAR',
    fills: [fill(RED, { type: 'IMAGE', imageHash: 'image', imageScaleMode: 'FIT' })],
    effects: [shadow, inner],
  },
  {
    type: 'VECTOR',
    vectorNetwork: pathDataToVectorNetwork('M0 0C9 30 20 0 30 24'),
    strokes: [stroke(3), stroke(1, { dashPattern: [2] })],
    effects: [shadow],
  },
  {
    type: 'TEXT',
    text: 'Ag',
    fontSize: 20,
    fills: [gradient, fill(RED, { opacity: 0.3 })],
    strokes: [stroke(1, { align: 'OUTSIDE' })],
    effects: [shadow, inner],
  },
  {
    type: 'GROUP',
    opacity: 0.8,
    effects: [shadow],
    children: [{ type: 'POLYGON', ...SMALL, fills: [fill(BLUE)] }],
  },
  {
    type: 'FRAME',
    clipsContent: true,
    effects: [effect('LAYER_BLUR', { radius: 2 }), effect('BACKGROUND_BLUR', { radius: 2 })],
    children: [
      { type: 'ELLIPSE', ...SMALL, isMask: true, maskType: 'LUMINANCE', fills: [fill(RED)] },
      {
        type: 'RECTANGLE',
        ...SMALL,
        fills: [fill(BLUE)],
        strokes: [stroke(2, { align: 'INSIDE' })],
      },
    ],
  },
  { type: 'COMPONENT_SET' },
  { type: 'SECTION', fills: [fill(BLUE)], strokes: [stroke(2, { align: 'OUTSIDE' })] },
]

/** Nine top-level nodes that between them use every kind of library object and cache. */
export function createBusyScene() {
  // Cloning keeps a change in one scene from reaching the constants, and with them the next scene.
  // Index 7 lands in column 1 of row 2, at 60, 100. The node's own fields come last and override
  // the grid.
  const scene = createScene(
    ...NODES.map((node, index) =>
      structuredClone({
        ...SMALL,
        x: 20 + (index % 3) * 40,
        y: 20 + Math.floor(index / 3) * 40,
        ...node,
      }),
    ),
  )
  scene.graph.images.set(
    'image',
    encodePng(8, 8, (x, y) => [x * 30, y * 30, 0, 255]),
  )
  return scene
}
