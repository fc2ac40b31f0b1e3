/*
 * Checks the paths that `booleanResultPath` builds from small scenes, mostly by asking whether
 * chosen points lie inside them. Each test describes the children of a BOOLEAN_OPERATION node,
 * `resultOf` builds the scene and computes the path, and `deleteAfter` frees that path once the
 * expectations have run. The tests share one renderer, which is destroyed after the last of them.
 */
import { afterAll, expect, test } from 'vitest'
import { geometryPath } from '../../document/testing/graph-fixture'
import { seededRandom } from '../../document/testing/seeded-random'
import { deleteAfter } from '../library/deletion'
import { createRasterRenderer, createScene, type NodeSpec, stroke } from '../testing/scene-fixture'
import { booleanResultPath } from './outline-paths'

const renderer = await createRasterRenderer(1)
afterAll(() => renderer.destroy())

/**
 * The boolean node is the first id of the scene. The returned path belongs to the test, which has
 * to delete it.
 */
function resultOf(fields: Omit<NodeSpec, 'type'>) {
  const { graph, ids } = createScene({ type: 'BOOLEAN_OPERATION', ...fields })
  const context = { ...renderer.resources, text: renderer.text, graph }
  return booleanResultPath(context, graph.getNode(ids[0]!)!)
}

const RADIUS = 50
const CORNERS = [
  { x: 0, y: 0 },
  { x: 50, y: 10 },
  { x: 20, y: 50 },
]

test.each([
  ['UNION', (inside: boolean[]) => inside.includes(true)],
  ['SUBTRACT', ([first, ...rest]: boolean[]) => first && !rest.includes(true)],
  ['INTERSECT', (inside: boolean[]) => !inside.includes(false)],
  ['EXCLUDE', (inside: boolean[]) => inside.filter(Boolean).length % 2 === 1],
] as const)(
  '%s of three circles agrees with the circles at sampled points',
  (booleanOperation, rule) => {
    // Flipping the second circle keeps its area but mirrors its contour, so the operations are
    // also tried on a flipped operand.
    const circles = CORNERS.map(
      (corner, index): NodeSpec => ({ type: 'ELLIPSE', ...corner, flipX: index === 1 }),
    )
    // The hidden rectangle must not count as an operand; `rule` only knows the three circles.
    const children: NodeSpec[] = [...circles, { type: 'RECTANGLE', visible: false }]
    const random = seededRandom(1)
    deleteAfter(resultOf({ booleanOperation, children })!, (path) => {
      for (let sample = 0; sample < 500; sample++) {
        const [x, y] = [random.float(0, 150), random.float(0, 150)]
        // The signed distance to each circle's edge, negative inside: for the corner (0, 0), the
        // point (50, 50) gives -50 and (150, 50) gives 50.
        const gaps = CORNERS.map((at) => Math.hypot(x - at.x - RADIUS, y - at.y - RADIUS) - RADIUS)
        // So close to an edge, the path's curves and the exact circle may disagree.
        if (gaps.some((gap) => Math.abs(gap) < 0.1)) continue
        expect(path.contains(x, y)).toBe(rule(gaps.map((gap) => gap < 0)))
      }
    })
  },
)

test('an operand without a fill counts with its interior and its stroke', () => {
  // The stroke is centered on the edge at x = 0 and reaches out to -5, so -4 is inside and -6 is
  // not.
  deleteAfter(resultOf({ children: [{ type: 'RECTANGLE', strokes: [stroke(10)] }] })!, (path) =>
    expect([50, -4, -6].map((x) => path.contains(x, 50))).toEqual([true, true, false]),
  )
})

test("an operand's stroke is bounded, so that a huge one can't hang the frame", () => {
  // The width is capped at 1e6, so the stroke reaches 500,000 to the left. Without the cap both
  // points would be inside.
  const children: NodeSpec[] = [{ type: 'RECTANGLE', strokes: [stroke(2 ** 33)] }]
  deleteAfter(resultOf({ children })!, (path) =>
    expect([-1e5, -1e7].map((x) => path.contains(x, 50))).toEqual([true, false]),
  )
})

test('the stroke of a tiny circle is outlined as a circle', () => {
  const circle: NodeSpec = { type: 'ELLIPSE', width: 3, height: 3, strokes: [stroke(1)] }
  deleteAfter(resultOf({ children: [circle] })!, (path) => {
    // The stroke's outer radius is 1.5 + 0.5 = 2. The points lie on the diagonal at radius 1.98
    // and 2.02, where a coarsely outlined circle would be off.
    const diagonal = (radius: number) => 1.5 + radius * Math.SQRT1_2
    expect([1.98, 2.02].map(diagonal).map((at) => path.contains(at, at))).toEqual([true, false])
  })
})

test('without visible children the result is the stored geometry, if any', () => {
  const children: NodeSpec[] = [{ type: 'RECTANGLE', visible: false }]
  const triangle = geometryPath(['moveTo', 0, 0], ['lineTo', 9, 0], ['lineTo', 0, 7], ['close'])
  expect(resultOf({ children })).toBeNull()
  deleteAfter(resultOf({ children, fillGeometry: [triangle] })!, (path) =>
    expect([...path.getBounds()]).toEqual([0, 0, 9, 7]),
  )
})
