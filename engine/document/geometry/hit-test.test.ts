/*
 * Probes small graphs at page points and compares which node each kind of hit test reports. The
 * shallow and deep tests run over the same scenes, so the table shows where they differ: in
 * unlocked groups and in instances, where the shallow one stops at the container. Other cases
 * cover locked nodes, thin strokes, rotated containers and the search for a container. Nodes are
 * 100 by 100 at the origin unless their fields say otherwise, and later siblings lie on top.
 */
import { expect, test } from 'vitest'
import type { StrokeAlign } from '../records/paint'
import type { SceneNode, SceneNodeType } from '../records/scene-node'
import { graphFixture, RED, redFills } from '../testing/graph-fixture'

const strokes = (weight: number, align: StrokeAlign) => [
  { color: RED, weight, align, opacity: 1, visible: true },
]

type Hit = 'container' | 'child' | undefined

// The container spans 0 to 100; its child spans 50 to 150 and so sticks out.
const PROBES = { 'only the container': 25, both: 75, 'only the child': 150 }

// Each result list follows the order of `PROBES`. A frame without fills isn't hit itself, while a
// locked one takes the hits on its child. The probe at 150 is exactly on the child's right edge,
// which still counts.
test.each<[SceneNodeType, Partial<SceneNode>, shallow: Hit[], deep: Hit[]]>([
  ['FRAME', {}, [undefined, 'child', 'child'], [undefined, 'child', 'child']],
  [
    'FRAME',
    { fills: redFills(), clipsContent: true },
    ['container', 'child', undefined],
    ['container', 'child', undefined],
  ],
  [
    'FRAME',
    { locked: true },
    [undefined, 'container', 'container'],
    [undefined, 'container', 'container'],
  ],
  [
    'FRAME',
    { visible: false },
    [undefined, undefined, undefined],
    [undefined, undefined, undefined],
  ],
  ['GROUP', {}, ['container', 'container', 'container'], ['container', 'child', 'child']],
  [
    'GROUP',
    { locked: true },
    ['container', 'container', 'container'],
    ['container', 'container', 'container'],
  ],
  ['INSTANCE', {}, [undefined, 'container', 'container'], [undefined, 'child', 'child']],
  [
    'BOOLEAN_OPERATION',
    {},
    ['container', 'container', undefined],
    ['container', 'container', undefined],
  ],
])('hits in a %s with %j', (type, fields, shallow, deep) => {
  const { graph, page, add } = graphFixture()
  add('RECTANGLE', { name: 'child', x: 50 }, add(type, { name: 'container', ...fields }))
  const xs = Object.values(PROBES)
  expect(xs.map((x) => graph.hitTest(x, 50, page.id)?.name)).toEqual(shallow)
  expect(xs.map((x) => graph.hitTestDeep(x, 50, page.id)?.name)).toEqual(deep)
})

test('a locked node is hit only where no unlocked one lies under it', () => {
  const { graph, page, add } = graphFixture()
  add('RECTANGLE', { name: 'background', locked: true, width: 400 })
  const frame = add('FRAME', { name: 'frame', width: 300, fills: redFills() })
  add('RECTANGLE', { name: 'locked child', locked: true }, frame)
  add('RECTANGLE', { name: 'child', x: 100 }, frame)
  const cover = add('FRAME', { name: 'cover', width: 400, locked: true })
  add('RECTANGLE', { width: 400 }, cover)
  // At 50 the unlocked frame wins over its locked child and the cover above it. At 350 there are
  // only locked nodes, so the topmost one is reported, as itself and not as its child.
  const hits = [50, 150, 350].map((x) => graph.hitTest(x, 50, page.id)?.name)
  expect(hits).toEqual(['frame', 'child', 'cover'])
})

// The numbers are the probed y values that must hit. A weight of 8 reaches 4 to either side, so 5
// misses. A line can be hit at 1 even without strokes, but an inside stroke on a flat vector
// leaves nothing to hit.
test.each<[SceneNodeType, Partial<SceneNode>, number[]]>([
  ['LINE', {}, [1]],
  ['LINE', { strokes: strokes(8, 'INSIDE') }, [1, 4]],
  ['VECTOR', { strokes: strokes(8, 'CENTER'), rotation: 180 }, [1, 4]],
  ['VECTOR', { strokes: strokes(8, 'INSIDE') }, []],
])('a horizontal %s with %j is hit on its stroke', (type, fields, hits) => {
  const { graph, page, add } = graphFixture()
  add(type, { height: 0, ...fields })
  expect([1, 4, 5].filter((y) => graph.hitTest(50, y, page.id))).toEqual(hits)
})

test('a hit test inside a container takes page coordinates and skips internal nodes', () => {
  const { graph, add } = graphFixture()
  const frame = add('FRAME', { x: 200, rotation: 180 })
  const child = add('RECTANGLE', { width: 10, height: 10 }, frame)
  add('RECTANGLE', { internalOnly: true }, frame)
  // The half turn about (250, 50) moves the child from the frame's top-left corner to x 290 to
  // 300, y 90 to 100. The internal rectangle covers the whole frame, yet the second probe finds
  // nothing.
  expect(graph.hitTest(295, 95, frame.id)).toBe(child)
  expect(graph.hitTest(205, 5, frame.id)).toBeNull()
})

test('hitTestFrame finds the deepest container in the topmost sibling, outside excluded subtrees', () => {
  const { graph, page, add } = graphFixture()
  const below = add('FRAME')
  const above = add('FRAME', { x: 10 })
  const inner = add('FRAME', { x: 10 }, above)
  add('RECTANGLE', {}, inner)
  // The rectangle on top isn't a container, so its parent is returned. `inner` starts at page x
  // 20, so the probe at 15 reaches only `above`.
  expect(graph.hitTestFrame(25, 5, new Set(), page.id)).toBe(inner)
  expect(graph.hitTestFrame(15, 5, new Set(), page.id)).toBe(above)
  // Excluding `above` also rules out `inner` within it, which lets the search fall through to the
  // sibling below.
  expect(graph.hitTestFrame(25, 5, new Set([above.id]), page.id)).toBe(below)
})
