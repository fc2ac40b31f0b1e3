/*
 * Renders selection chrome, hover outlines, drag feedback, layout hints and animated rings to a
 * raster image and checks single pixels or whole images. The tests share one renderer, whose clock
 * reads the variable `now`, so a test moves an animation by assigning a time and drawing again.
 * `overlaysOf` builds a scene and lets tests read pixels at page points. It passes on the
 * renderer's zoom when called, so a test that needs another zoom must set it beforehand.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { localToPage, nodeHandlePoints } from '../../document/geometry/node-transform'
import type { LocalPoint, PagePoint } from '../../document/records/point'
import type { CanvasRenderer } from '../renderer/canvas-renderer'
import type { OverlayState } from '../scene/overlay-state'
import { overlayView } from '../testing/overlay-fixture'
import { countDifferentPixels, createRasterRenderer, type NodeSpec } from '../testing/scene-fixture'

const SIZE = 400
const BLUE = [59, 130, 245]
const PURPLE = [151, 71, 255]

let renderer: CanvasRenderer
let now = 0
beforeAll(async () => {
  // The closure reads `now` on every call, so assignments in the tests take effect at once.
  renderer = await createRasterRenderer(SIZE, { now: () => now })
})
// Tests change the zoom of the shared renderer, and without this reset the next one would inherit
// it.
beforeEach(() => {
  Object.assign(renderer, { zoom: 1, panX: 0, panY: 0 })
})
afterAll(() => renderer.destroy())

/** An overlay view whose pixels are read at page points. */
function overlaysOf(...specs: NodeSpec[]) {
  const view = overlayView(renderer, specs, { zoom: renderer.zoom })
  function draw(overlay: OverlayState, selectedIds?: string[]) {
    const { pixels, rgbaAt, isInked } = view.draw(overlay, selectedIds)
    const { zoom } = renderer
    return {
      pixels,
      // `dx` and `dy` are added after scaling, so they are screen pixels at any zoom.
      rgbaAt: ({ x, y }: PagePoint, dx = 0, dy = 0) => rgbaAt(x * zoom + dx, y * zoom + dy),
      isInked: ({ x, y }: PagePoint) => isInked(x * zoom, y * zoom),
    }
  }
  return { graph: view.graph, draw }
}

const rect = (id: string, x: number, y: number, fields: Partial<NodeSpec> = {}): NodeSpec => ({
  type: 'RECTANGLE',
  id,
  x,
  y,
  width: 100,
  height: 60,
  ...fields,
})

// Rotation in both the parent and the node, plus a flip, exposes any overlay that ignores part of
// the node's full transform.
describe('a rotated, flipped node in a rotated frame', () => {
  function setUp() {
    const { graph, draw } = overlaysOf(
      rect('frame', 50, 50, {
        type: 'FRAME',
        width: 300,
        height: 300,
        rotation: 20,
        children: [rect('node', 60, 90, { rotation: 35, flipX: true })],
      }),
      rect('other', 10, 10, { width: 10, height: 10 }),
    )
    const node = graph.getNode('node')!
    return {
      draw,
      handles: nodeHandlePoints(node, graph),
      // Maps a point of the node's own 100 by 60 box to the page, so the tests can name edges
      // without working out the rotation.
      local: (point: LocalPoint) => localToPage(node, graph, point),
    }
  }

  test('has its handles, knob and size label where the input expects them', () => {
    const { draw, handles, local } = setUp()
    const { rgbaAt } = draw({}, ['node'])
    // The extra point is the knob, 24 pixels beyond the middle of the top edge.
    for (const point of [...Object.values(handles), local({ x: 50, y: -24 })]) {
      expect(rgbaAt(point)).toEqual([255, 255, 255, 255])
    }
    // The offset runs straight down the screen, not along the node's rotated axes.
    expect(rgbaAt(handles.s, 0, 22)).toEqual([...BLUE, 255])
  })

  test.each<[string, OverlayState]>([
    ['hover', { hoveredNodeId: 'node' }],
    ['entered container', { enteredContainerId: 'node' }],
    [
      'remote selection',
      { remoteCursors: [{ x: 0, y: 0, color: { r: 1, g: 0, b: 0 }, selection: ['node'] }] },
    ],
  ])('has its %s outline on its edges', (_, overlay) => {
    const { draw, local } = setUp()
    const { isInked } = draw(overlay)
    // A dashed outline can have a gap at one point, so a second one 4 units along the edge is
    // tried as well.
    const isInkedNear = (x: number, y: number) =>
      [0, 4].some((step) => isInked(local({ x: x + step, y })))
    expect([
      isInkedNear(1, 0),
      isInkedNear(94, 0),
      isInkedNear(1, 60),
      isInkedNear(94, 60),
    ]).toEqual([true, true, true, true])
    // The middle of the node must stay empty, which rules out a filled shape.
    expect(isInkedNear(50, 30)).toBe(false)
  })

  test('is enclosed by the group bounds, which have no handles', () => {
    const { draw, handles } = setUp()
    const corners = Object.values(handles)
    // The other node lies up and to the left, so the rotated node alone sets the lower right
    // corner of the group.
    const corner = {
      x: Math.max(...corners.map(({ x }) => x)),
      y: Math.max(...corners.map(({ y }) => y)),
    }
    const { isInked } = draw({}, ['node', 'other'])
    // A handle on the corner would cover this point, while the bare outline doesn't reach it.
    const outerEdgeOfHandle = { x: corner.x + 2, y: corner.y + 2 }
    expect([isInked(corner), isInked(outerEdgeOfHandle)]).toEqual([true, false])
  })

  test('gets a flash ring that closes in, holds and fades', () => {
    const { draw, local } = setUp()
    // The clock is set first because `flashNode` records the start time right away.
    now = 1000
    renderer.flashNode('node')
    const alphaAt = (age: number, margin: number) => {
      now = 1000 + age
      const { rgbaAt } = draw({})
      // The ring runs at an angle to the pixel grid, so one sample may catch only its blended rim.
      // The strongest of four is taken.
      return Math.max(...[20, 30, 40, 50].map((x) => rgbaAt(local({ x, y: -margin }))[3]!)) / 255
    }
    // After 100 ms the ring is at half opacity and 5 + 15 = 20 pixels out. It holds at 5 pixels,
    // has faded to 0.75 at 750 ms and is gone after 900.
    expect([alphaAt(100, 20), alphaAt(400, 5), alphaAt(750, 5), alphaAt(901, 5)]).toEqual(
      [0.5, 1, 0.75, 0].map((alpha) => expect.closeTo(alpha, 1)),
    )
    // The draw at 901 ms has removed the expired entry.
    expect(renderer.hasActiveFlashes).toBe(false)
  })
})

test('selection chrome measures the same at zoom 0.25 and 4', () => {
  const drawAt = (zoom: number) => {
    renderer.zoom = zoom
    const { draw } = overlaysOf(
      rect('node', 100 / zoom, 100 / zoom, { width: 120 / zoom, height: 80 / zoom }),
    )
    // Only the rows above the size label are compared, because its text differs.
    return draw({}, ['node']).pixels.subarray(0, 4 * SIZE * 185)
  }
  expect(countDifferentPixels(drawAt(0.25), drawAt(4))).toBe(0)
})

test('a rotation preview rotates the selection; protected and edited nodes get no handles', () => {
  const { draw } = overlaysOf(rect('node', 100, 100, { type: 'COMPONENT' }))
  // The top edge's middle is (150, 100) and the knob stands 24 above it. Turned by 180 degrees
  // about the center (150, 130), it lands at y 184.
  const knob = { x: 150, y: 76 }
  const previewed = draw({ rotationPreview: { nodeId: 'node', angle: 180 } }, ['node'])
  expect([previewed.isInked(knob), previewed.isInked({ x: 150, y: 184 })]).toEqual([false, true])

  // A protected node loses its knob but keeps its outline, sampled on the top edge, and its size
  // label in the component color.
  const outlined = draw({ protectedNodeIds: new Set(['node']) }, ['node'])
  expect([outlined.isInked(knob), outlined.isInked({ x: 120, y: 100 })]).toEqual([false, true])
  expect(outlined.rgbaAt({ x: 150, y: 182 })).toEqual([...PURPLE, 255])
  const unselected = draw({}).pixels
  // Editing text hides all chrome of the node, so the image equals one without a selection.
  expect(countDifferentPixels(draw({ editingTextId: 'node' }, ['node']).pixels, unselected)).toBe(0)
})

test('only a nested parent frame is outlined', () => {
  const inner = rect('inner', 100, 100, {
    type: 'FRAME',
    width: 200,
    height: 200,
    children: [rect('deep', 50, 80)],
  })
  const { draw } = overlaysOf(
    rect('outer', 20, 20, { type: 'FRAME', width: 350, height: 350, children: [inner] }),
  )
  // `inner` has its corner at (120, 120) on the page and lies inside `outer`, so it is outlined.
  // `outer` lies directly on the page and is not.
  expect(draw({}, ['deep']).isInked({ x: 122, y: 120 })).toBe(true)
  expect(draw({}, ['inner']).isInked({ x: 22, y: 20 })).toBe(false)
})

test('drag feedback is mapped from the page to the screen', () => {
  // At zoom 1 an overlay that forgot to scale would still pass.
  renderer.zoom = 2
  const { isInked, rgbaAt } = overlaysOf().draw({
    snapGuides: [{ axis: 'x', position: 10.25, from: 20, to: 60 }],
    marquee: { x: 100, y: 100, width: 50, height: 50 },
    layoutInsertIndicator: {
      parentId: '',
      index: 0,
      x: 50,
      y: 30,
      length: 40,
      direction: 'HORIZONTAL',
      rotation: 0,
    },
  })
  // The guide ends at y 60, so it is inked at 59 and no longer at 62.
  expect([rgbaAt({ x: 10.25, y: 59 }), isInked({ x: 10, y: 62 })]).toEqual([
    [255, 0, 143, 255],
    false,
  ])
  // This point is just inside the marquee's far corner at (150, 150), where only the faint fill is
  // seen.
  expect(rgbaAt({ x: 149, y: 149 })[3]).toBe(20)
  // The indicator starts at x 50 and is 40 long, which puts its end at 90, between the two
  // samples.
  expect([rgbaAt({ x: 89, y: 30 }), isInked({ x: 92, y: 30 })]).toEqual([[...BLUE, 255], false])
})

test('auto layout hints hatch the hovered part, mark paddings and gaps, and skip grids', () => {
  const children = [rect('first', 0, 40), rect('second', 140, 40)]
  const row = rect('row', 50, 50, {
    type: 'FRAME',
    width: 240,
    height: 100,
    layoutMode: 'HORIZONTAL',
    itemSpacing: 40,
    paddingTop: 40,
    children,
  })
  const { graph, draw } = overlaysOf(row)
  // On the page the top padding covers y 50 to 90 and the gap between the children x 150 to 190.
  // The marker is sampled halfway down the padding, and the badge 7 above the row.
  const [inGap, inPadding, paddingMarker, badge] = [
    { x: 155, y: 140 },
    { x: 60, y: 60 },
    { x: 160, y: 70 },
    { x: 188, y: 43 },
  ]
  // Returns those of the four sample points that have any ink.
  const inked = (hover: Omit<NonNullable<OverlayState['autoLayoutHover']>, 'nodeId'>) => {
    const { rgbaAt } = draw({ autoLayoutHover: { nodeId: 'row', ...hover } })
    return [inGap, inPadding, paddingMarker, badge].filter((point) => rgbaAt(point)[3]! > 0)
  }
  // Hovering the frame marks the padding without hatching it. A hovered gap or padding value adds
  // its own hatching, and the padding value also its badge.
  expect(inked({ kind: 'frame' })).toEqual([paddingMarker])
  expect(inked({ kind: 'spacing' })).toEqual([inGap, paddingMarker])
  expect(inked({ kind: 'padding-value', side: 'top' })).toEqual([inPadding, paddingMarker, badge])
  graph.updateNode('row', { layoutMode: 'GRID' })
  expect(inked({ kind: 'spacing' })).toEqual([])
})

test('assistant marks end with a done flash only for marked nodes, and can be cleared', () => {
  const { draw } = overlaysOf(rect('node', 100, 100))
  // The node was never marked active, so no done flash may start.
  renderer.aiMarkDone(['node'])
  expect(renderer.hasActiveFlashes).toBe(false)
  const ringAt = (time: number) => {
    now = time
    // The node's top edge is at y 100, and a ring at rest runs 5 pixels outside it.
    return draw({}).rgbaAt({ x: 150, y: 95 })
  }
  renderer.aiMarkActive(['node'])
  // These times are the peak and the low of the pulse: 0.8 * 255 = 204, and 0.3 * 255 = 76.5,
  // rounded to 77.
  expect([ringAt(375)[3], ringAt(1125)[3]]).toEqual([204, 77])
  renderer.aiMarkDone(['node'])
  // After 240 of 800 ms the done flash has just reached full opacity, so its color appears
  // unblended.
  expect(ringAt(1125 + 240)).toEqual([41, 186, 92, 255])
  expect([ringAt(1125 + 801)[3], renderer.hasActiveFlashes]).toEqual([0, false])

  renderer.aiMarkActive(['node'])
  // Clearing the active marks, unlike marking them done, starts no done flash.
  renderer.aiClearActive()
  expect(renderer.hasActiveFlashes).toBe(false)
  renderer.aiFlashDone(['node'])
  expect(renderer.hasActiveFlashes).toBe(true)
  renderer.aiClearAll()
  expect(renderer.hasActiveFlashes).toBe(false)
})

test("a remote cursor's name leaves the label font's size alone", () => {
  const { rgbaAt } = overlaysOf().draw({
    remoteCursors: [{ x: 50, y: 50, color: { r: 1, g: 0, b: 0 }, name: 'Mei' }],
  })
  expect([rgbaAt({ x: 52, y: 56 }), rgbaAt({ x: 59, y: 67 })]).toEqual([
    [255, 0, 0, 255],
    [255, 0, 0, 255],
  ])
  // The font object is shared, so a size set for the cursor's name and left in place would carry
  // over to other labels.
  expect(renderer.text.labelFont?.getSize()).toBe(11)
})

test('a selection theme keeps its two tones apart, also between pixels', () => {
  const { draw } = overlaysOf(rect('node', 50.4, 50.4))
  const selectionTheme = { inner: { r: 1, g: 1, b: 1 }, outer: { r: 0, g: 0, b: 0 } }
  const { rgbaAt } = draw({ selectionTheme }, ['node'])
  // The left edge at 50.4 falls within a pixel. Each tone must still fill exactly one whole pixel,
  // with nothing blended into the neighbors.
  expect([48, 49, 50, 51].map((x) => rgbaAt({ x, y: 65 }))).toEqual([
    [0, 0, 0, 0],
    [0, 0, 0, 255],
    [255, 255, 255, 255],
    [0, 0, 0, 0],
  ])
})
