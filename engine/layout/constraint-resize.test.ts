/*
 * Checks how boxes and outlines follow a resize of their container. The first cases test the
 * constraint arithmetic on a single box. The others build a small graph, take a snapshot of the
 * descendants and compute their new geometry from it, without writing anything back to the graph.
 * The snapshot has to come first, as it supplies the old boxes and outlines that get scaled.
 */
import { expect, test } from 'vitest'
import { applyConstraints } from '../document/geometry/constraints'
import { geometryPath, graphFixture } from '../document/testing/graph-fixture'
import { applyConstraintResize, snapshotDescendantGeometry } from './constraint-resize'

const square = (side: number) => ({ width: side, height: side })

// The box starts at 10.4 with size 20, and positions come out rounded. From 100 to 200, MAX adds
// 100 (110.4 gives 110), CENTER adds 50, and SCALE doubles (20.8 gives 21). Stretching down to 10
// would leave 20 - 90 = -70, so the size stops at 1. A container of 0 has no ratio to scale by.
test.each([
  ['MIN', 100, 200, 10, 20],
  ['MAX', 100, 200, 110, 20],
  ['CENTER', 100, 200, 60, 20],
  ['STRETCH', 100, 200, 10, 120],
  ['STRETCH', 100, 10, 10, 1],
  ['SCALE', 100, 200, 21, 40],
  ['SCALE', 0, 200, 10, 20],
] as const)(
  '%s from %i to %i gives position %i and size %i',
  (constraint, from, to, position, size) => {
    const child = { x: 10.4, y: 10.4, ...square(20) }
    expect(applyConstraints(child, square(from), square(to), constraint, constraint)).toEqual({
      x: position,
      y: position,
      ...square(size),
    })
  },
)

test('a resize scales the content of groups and skips what auto layout places', () => {
  const { graph, add } = graphFixture()
  const frame = add('FRAME', { layoutMode: 'HORIZONTAL' })
  add('RECTANGLE', { horizontalConstraint: 'MAX' }, frame)
  const group = add(
    'GROUP',
    { layoutPositioning: 'ABSOLUTE', horizontalConstraint: 'STRETCH' },
    frame,
  )
  const vector = add(
    'VECTOR',
    {
      x: 10,
      width: 50,
      vectorNetwork: { vertices: [{ x: 50, y: 5 }], segments: [], regions: [] },
      fillGeometry: [geometryPath(['moveTo', 50, 5])],
    },
    group,
  )
  const snapshot = snapshotDescendantGeometry(graph, frame.id)!
  const resize = (width: number) =>
    Object.fromEntries(
      applyConstraintResize(graph, frame.id, square(100), { width, height: 100 }, snapshot),
    )

  // The whole result is compared, so the rectangle's absence is checked too: its MAX constraint
  // must not move it within the auto layout.
  expect(resize(200)).toEqual({
    [group.id]: { x: 0, y: 0, width: 200, height: 100 },
    [vector.id]: {
      x: 20,
      y: 0,
      ...square(100),
      vectorNetwork: { vertices: [{ x: 100, y: 5 }], segments: [], regions: [] },
      fillGeometry: [geometryPath(['moveTo', 100, 5])],
    },
  })
  // The same snapshot serves again, so nothing accumulates from the resize to 200. At the original
  // size, the outlines are left out.
  expect(resize(100)[vector.id]).toEqual({ x: 10, y: 0, width: 50, height: 100 })
})

test('a resize scales a nearly straight path and its stored stroke only along the path', () => {
  const { graph, add } = graphFixture()
  const group = add('GROUP')
  const path = add(
    'VECTOR',
    { width: 1e-7, strokeGeometry: [geometryPath(['moveTo', 0.5, 5])] },
    group,
  )
  // The height doubles, taking the stroke's y from 5 to 10. The width is too small to scale by, so
  // x stays at 0.5.
  const snapshot = snapshotDescendantGeometry(graph, group.id)!
  const resized = applyConstraintResize(graph, group.id, square(100), square(200), snapshot)
  expect(resized.get(path.id)).toMatchObject({
    width: 0,
    height: 200,
    strokeGeometry: [geometryPath(['moveTo', 0.5, 10])],
  })
})

test('the children of a section do not follow', () => {
  const { graph, add } = graphFixture()
  // The section has a child, so the null comes from its type and not from a lack of descendants.
  const section = add('SECTION')
  add('RECTANGLE', {}, section)
  expect(snapshotDescendantGeometry(graph, section.id)).toBeNull()
})
