/*
 * Exports small scenes through one shared renderer, decodes the PNG and checks its size or pixels.
 * The expected sizes follow from 20 × 10 boxes at scale 1 unless a case says otherwise. Further
 * tests cover transforms inherited from a frame, the backdrop of blended nodes, a copied graph
 * that reuses node ids, and selections that leave the page.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CanvasRenderer } from '../renderer/canvas-renderer'
import {
  addNode,
  BLUE,
  countDifferentPixels,
  createRasterRenderer,
  createScene,
  effect,
  fill,
  type NodeSpec,
  RED,
  stroke,
} from '../testing/scene-fixture'
import { exportRaster, type RasterExportOptions } from './export-raster'
import { buildExportScope } from './export-scope'

let renderer: CanvasRenderer
beforeAll(async () => {
  renderer = await createRasterRenderer(50)
})
afterAll(() => renderer.destroy())

const box = (fields: Partial<NodeSpec> = {}): NodeSpec => ({
  type: 'RECTANGLE',
  width: 20,
  height: 10,
  fills: [fill(RED)],
  ...fields,
})

function exportPng(
  { graph, pageId, ids }: ReturnType<typeof createScene>,
  options: Partial<RasterExportOptions> = {},
) {
  const bytes = exportRaster(renderer.graphicsLibrary, renderer, graph, pageId, ids, {
    scale: 1,
    format: 'PNG',
    ...options,
  })
  // A null export is passed on undecoded, so that tests can expect null.
  return bytes && PNG.sync.read(Buffer.from(bytes))
}

/**
 * An unfilled 20 × 10 frame whose child leaves a margin of `x` on the left and 1 on the other
 * sides. Only `x` decides about trimming: at 1 the whole image stays, at 2 it shrinks to the
 * child's 17 × 8.
 */
const frameAround = (x: number) =>
  box({ type: 'FRAME', fills: [], children: [box({ x, y: 1, width: 19 - x, height: 8 })] })

// Some sizes worked out: 10.2 × 2 = 20.4 becomes 21 pixels. The stroked box is 22 wide, and its
// shadow, moved by 5, makes that 27. The line grows by 2 on every side although its stroke is set
// to INSIDE, which gives 24 × 4. At scale 1e4 the image would be 200,000 × 100,000 pixels of 4
// bytes, above the buffer limit, so no surface is made.
test.each<[string, NodeSpec, Partial<RasterExportOptions>, number[] | null]>([
  ['rounds up', box({ width: 10.2, height: 5 }), { scale: 2 }, [21, 10]],
  ['ignores rounding noise', box({ x: 100.1, rotation: 90 }), {}, [10, 20]],
  [
    'includes strokes and shadows',
    box({ strokes: [stroke(2)], effects: [effect('DROP_SHADOW', { offset: { x: 5, y: 0 } })] }),
    {},
    [27, 12],
  ],
  [
    'includes the stroke of a line',
    box({ type: 'LINE', height: 0, strokes: [stroke(4, { align: 'INSIDE' })] }),
    {},
    [24, 4],
  ],
  ['keeps a margin of one pixel', frameAround(1), { trimTransparent: true }, [20, 10]],
  ['is trimmed once a margin is 2 px', frameAround(2), { trimTransparent: true }, [17, 8]],
  ['keeps a transparent image whole', box({ fills: [] }), { trimTransparent: true }, [20, 10]],
  ['is null for an invisible node', box({ visible: false }), {}, null],
  ['is null at scale 0', box(), { scale: 0 }, null],
  ["is null beyond the library's memory", box(), { scale: 1e4 }, null],
])('the size %s', (_name, spec, options, size) => {
  const png = exportPng(createScene(spec), options)
  expect(png && [png.width, png.height]).toEqual(size)
})

test('a node in a rotated, flipped frame keeps its orientation and is drawn without the frame', () => {
  // The blue corner makes a mirrored or wrongly turned result differ from the expected one.
  const marked = (fields: Partial<NodeSpec>) =>
    box({ type: 'FRAME', children: [box({ width: 5, height: 5, fills: [fill(BLUE)] })], ...fields })
  const nested = createScene(
    box({
      type: 'FRAME',
      width: 200,
      rotation: 20,
      flipX: true,
      children: [marked({ id: 'child', x: 50, rotation: 30 })],
    }),
  )
  const actual = exportPng({ ...nested, ids: ['child'] })!
  // The frame's rotation of 20 and the child's 30 add up to 50, and the frame's flip carries over.
  const expected = exportPng(createScene(marked({ rotation: 50, flipX: true })))!
  // Turned by 50°, the box measures about 20.5 × 21.7, rounded up to 21 × 22. The first pixel has
  // alpha 0 because the frame's red fill is not drawn.
  expect([actual.width, actual.height, actual.data[3]]).toEqual([21, 22, 0])
  expect(countDifferentPixels(actual.data, expected.data, 2)).toBeLessThan(5)
})

test('what lies behind a node is included only when the node blends with it', () => {
  const firstPixel = (blendMode: 'NORMAL' | 'SCREEN') => {
    const scene = createScene(
      box({ fills: [fill(BLUE)] }),
      box({ id: 'top', blendMode, opacity: 0.6 }),
    )
    return [...exportPng({ ...scene, ids: ['top'] })!.data.subarray(0, 4)]
  }
  // NORMAL gives red alone with alpha 0.6 × 255 = 153. SCREEN of red on blue is magenta; at
  // opacity 0.6 over opaque blue, red reaches 153 and blue stays 255.
  expect([firstPixel('NORMAL'), firstPixel('SCREEN')]).toEqual([
    [255, 0, 0, 153],
    [153, 0, 255, 255],
  ])
})

test('a changed copy is not drawn from the pictures of the graph on screen', () => {
  const scene = createScene(box({ effects: [effect('DROP_SHADOW')] }))
  renderer.pageId = scene.pageId
  // The copy below keeps the node's id, so anything the renderer stored for that id in this pass
  // could be mistaken for the copy's picture.
  renderer.render(scene.graph, new Set())
  const { graph } = buildExportScope(scene.graph, { scope: 'document' })
  graph.updateNode(scene.ids[0]!, { fills: [fill(BLUE)] })
  expect([...exportPng({ ...scene, graph })!.data.subarray(0, 3)]).toEqual([0, 0, 255])
})

test('nodes of another page and missing nodes are rejected', () => {
  const scene = createScene()
  // A missing node fails the same check as one on another page: neither has the exported page as
  // its page.
  for (const id of [addNode(scene.graph, scene.graph.addPage('Other').id, box()).id, 'missing']) {
    expect(() => exportPng({ ...scene, ids: [id] })).toThrow(
      'Raster export selection must stay on a single page',
    )
  }
})
