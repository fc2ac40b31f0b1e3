/*
 * Checks on rendered pixels that labels of sections, components and frames appear where the hit
 * tests expect them, and that they are shortened, colored, rotated and cached correctly. One
 * raster renderer serves the whole run. Each scene goes through `overlayView`, which supplies a
 * graph and a `draw` function, and the tests compare the pixels with hit results or with a second
 * image. As the renderer's label cache outlives a scene, a test that compares two scenes has to
 * invalidate it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { boundsOfPoints } from '../../../document/geometry/bounds'
import { keysOf } from '../../../document/records/plain-data'
import type { Point } from '../../../document/records/point'
import type { CanvasRenderer } from '../../renderer/canvas-renderer'
import { overlayView } from '../../testing/overlay-fixture'
import {
  BLUE,
  countDifferentPixels,
  createRasterRenderer,
  fill,
  type NodeSpec,
  WHITE,
} from '../../testing/scene-fixture'
import { advanceWidth } from '../label-text'
import { fitText } from './fit-text'

const SIZE = 300
/**
 * Holds the center of each pixel, row by row, so that an index here is also the pixel's index in
 * an image.
 */
const PIXELS: Point[] = Array.from({ length: SIZE * SIZE }, (_, index) => ({
  x: (index % SIZE) + 0.5,
  y: Math.floor(index / SIZE) + 0.5,
}))

let renderer: CanvasRenderer
beforeAll(async () => {
  renderer = await createRasterRenderer(SIZE)
})
afterAll(() => renderer.destroy())

/**
 * The fixed id lets the tests find the labeled node at any depth. Later fields override the
 * defaults.
 */
function named(type: NodeSpec['type'], fields: Partial<NodeSpec> = {}): NodeSpec {
  return { type, id: 'node', name: 'Tall label', x: 40, y: 60, width: 200, height: 50, ...fields }
}

function inside(type: NodeSpec['type'], child: NodeSpec): NodeSpec {
  return { type, x: 20, y: 10, width: 300, height: 300, children: [child] }
}

const LABELED: Record<string, NodeSpec> = {
  section: named('SECTION'),
  'rotated section': named('SECTION', { rotation: 90, x: 0, y: 60, width: 100 }),
  'nested section': inside('SECTION', named('SECTION')),
  component: named('COMPONENT'),
  'component set in a section': inside('SECTION', named('COMPONENT_SET')),
  'component with a Chinese name': named('COMPONENT', { name: 'A 主按钮' }),
  frame: named('FRAME'),
  'rotated frame': named('FRAME', { rotation: 20, y: 90 }),
}

// Traces the hit area pixel by pixel and compares its bounds with those of the ink that disappears
// along with the label.
test.each(Object.entries(LABELED))('the label of a %s is hit where it is drawn', (_name, spec) => {
  for (const zoom of [0.5, 2]) {
    const { graph, draw } = overlayView(renderer, [spec], { zoom, panX: 10, panY: 25 })
    const node = graph.getNode('node')!
    // A frame shows its title only while selected; the other labels need no selection.
    const selectedIds = new Set(node.type === 'FRAME' ? [node.id] : [])
    const { pixels } = draw({}, selectedIds)
    const hitArea = PIXELS.filter((pixel) => {
      // The hit tests take page points, so the view's zoom and pan are undone first.
      const { x, y } = renderer.screenToCanvas(pixel.x, pixel.y)
      if (node.type === 'FRAME') return renderer.hitTestFrameTitle(graph, x, y, selectedIds)
      if (node.type === 'SECTION') return renderer.hitTestSectionTitle(graph, x, y) === node
      return renderer.hitTestComponentLabel(graph, x, y)
    })

    // A frame loses its name but stays visible, so that both images show its handles.
    graph.updateNode(node.id, node.type === 'FRAME' ? { name: '' } : { visible: false })
    const unlabeled = draw({}, selectedIds).pixels
    // Byte 3 of each pixel is its alpha. Asking for a gain above 60 leaves out the faint rims of
    // antialiased shapes.
    const ink = PIXELS.filter((_, index) => pixels[4 * index + 3]! - unlabeled[4 * index + 3]! > 60)
    // Glyphs don't fill their box exactly, so each edge may differ by a few pixels.
    const [hitBounds, inkBounds] = [boundsOfPoints(hitArea), boundsOfPoints(ink)]
    for (const edge of keysOf(hitBounds))
      expect(Math.abs(hitBounds[edge] - inkBounds[edge]), `${edge} at ${zoom}`).toBeLessThan(4.5)
  }
})

test.each([
  { fills: [fill(WHITE)], pill: [255, 255, 255, 255], text: 0 },
  { fills: [fill(BLUE)], pill: [0, 0, 255, 255], text: 255 },
  { fills: [fill(BLUE, { visible: false })], pill: [94, 94, 94, 255], text: 255 },
])('a section pill of $pill has contrasting text', ({ fills, pill, text }) => {
  // The section's corner is at (40, 60) and its pill spans y 30 to 54. The point (43, 42) lies in
  // the left padding, before the text begins at x 48, so it shows the bare pill color.
  const { rgbaAt } = overlayView(renderer, [named('SECTION', { fills })]).draw()
  expect(rgbaAt(43, 42)).toEqual(pill)
  // Scans a row through the text. One pixel close to the expected text color is enough, since most
  // of the row may be background.
  const reds = Array.from({ length: 50 }, (_, dx) => rgbaAt(48 + dx, 43)[0]!)
  expect(Math.min(...reds.map((red) => Math.abs(red - text)))).toBeLessThan(50)
})

// Each pill runs downward from the corner; the point lies 4 pixels into it.
test.each<[string, NodeSpec, Point]>([
  ['rotated', named('SECTION', { rotation: 90, y: 100 }), { x: 183, y: 29 }],
  ['flipped', named('SECTION', { rotation: -90, flipX: true, y: 100 }), { x: 183, y: 29 }],
  ['nested', { ...inside('SECTION', named('SECTION')), rotation: 90 }, { x: 242, y: 54 }],
])('the title of a %s section stands at its rotated corner', (_name, spec, { x, y }) => {
  // In the rotated case the box's center is (140, 125), which takes the corner (40, 100) to (165,
  // 25). The pill then covers x 171 to 195, with 183 in its middle, and starts at y 25. So y 29 is
  // inside and y 21 is not.
  const { graph, draw } = overlayView(renderer, [spec])
  expect([draw().isInked(x, y), draw().isInked(x, y - 8)]).toEqual([true, false])
  expect(renderer.hitTestSectionTitle(graph, x, y)?.id).toBe('node')
})

test.each(['SECTION', 'COMPONENT', 'FRAME'] as const)('a %s shows a Chinese name', (type) => {
  const pixelsOf = (name: string) => {
    // The cache compares the page id and versions but not the graph, so entries of the previous
    // scene could otherwise be reused.
    renderer.labelCache.invalidate()
    return overlayView(renderer, [named(type, { name })]).draw({}, ['node']).pixels
  }
  // Missing-glyph boxes would all look the same.
  expect(countDifferentPixels(pixelsOf('首页'), pixelsOf('海报'))).toBeGreaterThan(50)
})

test('a name is shortened to the room that it has', () => {
  const font = renderer.text.labelFont!
  // The extra 0.1 keeps rounding in the repeated subtractions of `fitText` from dropping the last
  // letter.
  const room = advanceWidth(font, 'Ta…') + 0.1
  // A width of 1 has no room even for the ellipsis, yet still yields one; only a width of 0 gives
  // an empty string.
  const fitted = [500, room, 1, 0].map((width) => fitText(renderer.text, font, 'Tall label', width))
  expect(fitted).toEqual(['Tall label', 'Ta…', '…', ''])
})

test('inside a frame nothing shows a label, but a component label can still be hit', () => {
  const { graph, draw } = overlayView(renderer, [inside('FRAME', named('COMPONENT'))])
  const hit = () => renderer.hitTestComponentLabel(graph, 70, 60)?.id
  // The hit test works even before the page's overlays have been drawn.
  expect(hit()).toBe('node')
  expect(draw().pixels.some(Boolean)).toBe(false)
  expect(hit()).toBe('node')

  // The node's corner is at (60, 70) on the page, so the point is 12 pixels above it, at title
  // height. It misses only because the parent is a frame.
  graph.updateNode('node', { type: 'FRAME' })
  expect(renderer.hitTestFrameTitle(graph, 70, 58, new Set(['node']))).toBeNull()
})

test('a protected frame shows no title', () => {
  const { graph, draw } = overlayView(renderer, [named('FRAME')])
  // Other chrome may still be drawn, so the test compares two names instead of expecting an empty
  // image.
  const drawProtected = () => draw({ protectedNodeIds: new Set(['node']) }, ['node']).pixels
  const before = drawProtected()
  graph.updateNode('node', { name: 'Other' })
  expect(countDifferentPixels(drawProtected(), before)).toBe(0)
})

test('the page is walked again after a preview, but not for a pan or a hit test', () => {
  // The star has no label, so only a walk over the page would look it up. That makes a lookup of
  // `plain` the sign of a rebuild.
  const { graph, draw } = overlayView(renderer, [named('SECTION'), { type: 'STAR', id: 'plain' }])
  draw()
  const getNode = vi.spyOn(graph, 'getNode')
  // Moves the section out of view. The hit tests below still succeed because they take page points
  // and search all entries, not just the visible ones.
  renderer.panX = 1000
  expect(draw().pixels.some(Boolean)).toBe(false)
  expect(renderer.hitTestSectionTitle(graph, 50, 40)?.id).toBe('node')
  expect(renderer.hitTestComponentLabel(graph, 50, 40)).toBeNull()
  expect(getNode).not.toHaveBeenCalledWith('plain')

  // With the pan of 1000, the previewed x of -900 lands at 100 on screen, so the pill is inked at
  // 110 only if the cached position was renewed.
  graph.updateNodePositionPreview('node', -900, 60)
  expect(draw().isInked(110, 40)).toBe(true)
})
