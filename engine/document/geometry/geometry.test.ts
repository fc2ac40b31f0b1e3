/*
 * Checks matrices, absolute transforms, painted bounds, path bounds and polygon points with
 * numbers that can be worked out by hand. Most cases build a small graph with the fixture and
 * measure its nodes in page coordinates. Rotations turn clockwise on a page whose y axis points
 * down, about the center of the box. Several cases separate a node's plain box from the area that
 * its rotated or decorated pixels cover.
 */
import { describe, expect, test } from 'vitest'
import type { NodeEffect } from '../records/paint'
import { closeTo, geometryPath, graphFixture, RED } from '../testing/graph-fixture'
import { intersectBounds } from './bounds'
import { Matrix3 } from './matrix3'
import { absoluteRotation, decomposeAbsoluteTransform } from './node-transform'
import { effectOutsets } from './outsets'
import { geometryPathBounds, vectorNetworkBounds } from './path-bounds'
import { polygonPoints } from './polygon-points'
import {
  localBoxToAbsolute,
  nodeVisualBounds,
  paintedBoundsOfNodes,
  visualBoundsOfNodes,
} from './visual-bounds'

const bounds = (minX: number, minY: number, maxX: number, maxY: number) => ({
  minX,
  minY,
  maxX,
  maxY,
})
const shadow: NodeEffect = {
  type: 'DROP_SHADOW',
  color: RED,
  offset: { x: 3, y: -5 },
  radius: 4,
  spread: 2,
  visible: true,
}

test('a matrix times its inverse maps points to themselves', () => {
  const matrix = Matrix3.multiply(Matrix3.rotated(1, 5, 7), Matrix3.scaled(2, -3, 1, 1))
  expect(Matrix3.mapPoints(Matrix3.multiply(matrix, Matrix3.invert(matrix)!), [4, 9])).toEqual([
    expect.closeTo(4),
    expect.closeTo(9),
  ])
  // A scale of zero flattens the plane, so there is no inverse, and callers get null.
  expect(Matrix3.invert(Matrix3.scaled(0, 1))).toBeNull()
  expect(() => Matrix3.mapPoints(matrix, [1, 2, 3])).toThrow(
    'mapPoints requires even length [x,y,...].',
  )
})

test('a rotated box has its position at the rotated corner, but its bounds around its pixels', () => {
  const { graph, add } = graphFixture()
  const node = add(
    'RECTANGLE',
    { x: 10, y: 20, width: 100, height: 50, rotation: 90 },
    add('FRAME', { x: 100, y: 100 }),
  )
  // The unrotated box starts at (110, 120) and has its center at (160, 145). A quarter turn moves
  // the top-left corner's offset from (-50, -25) to (25, -50), which gives (185, 95).
  expect(graph.getAbsolutePosition(node.id)).toEqual(closeTo({ x: 185, y: 95 }))
  expect(graph.getAbsoluteBounds(node.id)).toEqual({ x: 110, y: 120, width: 100, height: 50 })
  expect(nodeVisualBounds(node, (id) => graph.getBoxOrigin(id))).toEqual(
    closeTo(bounds(135, 95, 185, 195)),
  )
  expect(decomposeAbsoluteTransform(node, graph)).toMatchObject(
    closeTo({ boundX: 135, boundY: 95, width: 50, height: 100, rotation: 90, centerX: 160 }),
  )
})

test('absolute angles are normalized, and negated by a flip', () => {
  const { graph, add } = graphFixture()
  expect(absoluteRotation(add('RECTANGLE', { rotation: -90 }), graph)).toBeCloseTo(270)
  // Unlike `absoluteRotation`, the decomposed angle isn't brought into the range from 0 to 360.
  expect(decomposeAbsoluteTransform(add('RECTANGLE', { flipX: true }), graph).rotation).toBe(-180)
})

describe('visual bounds', () => {
  test('a local box is rotated first and flipped second, like the node', () => {
    const node = graphFixture().add('VECTOR', { rotation: 90, flipX: true })
    // In the 100 by 100 node, the rotation takes the box to x 80 to 100, y 0 to 10, and the flip
    // then mirrors x to 0 to 20. The other order would end at x 80 to 100, y 90 to 100.
    expect(localBoxToAbsolute(node, { x: 0, y: 0, width: 10, height: 20 }, { x: 0, y: 0 })).toEqual(
      closeTo(bounds(0, 0, 20, 10)),
    )
  })

  test('only visible outer effects add outsets', () => {
    const ignored: NodeEffect[] = [
      { ...shadow, radius: 99, visible: false },
      { ...shadow, radius: 99, type: 'INNER_SHADOW' },
    ]
    // Radius 4 plus spread 2 gives 6 on each side. The offset only adds on the sides it points to,
    // 3 on the right and 5 at the top, and doesn't reduce the opposite ones.
    expect(effectOutsets([shadow, ...ignored])).toEqual({ left: 6, right: 9, top: 11, bottom: 6 })
  })

  test('strokes, outlines and underlines count; clipped and hidden content does not', () => {
    const { graph, add } = graphFixture()
    const measure = ({ id }: { id: string }) => {
      const painted = paintedBoundsOfNodes(graph, [id])
      // Measuring through the graph and through separate getters must give the same bounds.
      expect(
        visualBoundsOfNodes(
          [id],
          (other) => graph.getNode(other),
          (other) => graph.getBoxOrigin(other),
        ),
      ).toEqual(painted)
      return painted
    }
    const frame = add('FRAME', { x: 10 })
    add(
      'VECTOR',
      {
        strokes: [{ color: RED, weight: 4, opacity: 1, visible: true, align: 'CENTER' }],
        strokeGeometry: [geometryPath(['moveTo', 0, 0], ['lineTo', 150, 0])],
      },
      frame,
    )
    add('RECTANGLE', { x: -500, visible: false }, frame)
    // Half the stroke weight widens the vector's box to 8 and -2 at the start and 102 at the
    // bottom. The stroke geometry ends at 10 + 150 = 160 with no weight added, as it already
    // describes the outline.
    expect(measure(frame)).toEqual(bounds(8, -2, 160, 102))
    graph.updateNode(frame.id, { clipsContent: true })
    expect(measure(frame)).toEqual(bounds(10, 0, 110, 100))
    expect(measure(add('TEXT', { fontSize: 32, textDecoration: 'UNDERLINE' }))?.maxY).toBeCloseTo(
      118.96,
    )
  })

  test('painted bounds follow a rotated ancestor', () => {
    const { graph, add } = graphFixture()
    const child = add(
      'RECTANGLE',
      { width: 100, height: 10, effects: [shadow] },
      add('FRAME', { rotation: 90 }),
    )
    // The outsets are applied before the ancestor's rotation: locally the shadow spans -6 to 109
    // by -11 to 16, and the turn maps that to these bounds. Adding them on the page would put the
    // larger outsets on the wrong sides.
    expect(paintedBoundsOfNodes(graph, [child.id])).toEqual(closeTo(bounds(84, -6, 111, 109)))
  })

  test('bounds that share only an edge do not intersect', () => {
    expect(intersectBounds(bounds(0, 0, 1, 1), bounds(1, 0, 2, 1))).toBeNull()
  })
})

test('path bounds include control points, network bounds only the curve', () => {
  // The control point at -9 counts although the curve only reaches -4.5. The last command lacks
  // its y coordinate, so its 99 has no effect.
  expect(
    geometryPathBounds([geometryPath(['moveTo', 0, 0], ['quadTo', 5, -9, 10, 0], ['lineTo', 99])]),
  ).toEqual({ x: 0, y: -9, width: 10, height: 9 })
  expect(geometryPathBounds([geometryPath(['close'])])).toBeNull()
  const up = { x: 0, y: -50 }
  const arch = {
    vertices: [
      { x: 0, y: 0 },
      { x: 100, y: 0 },
    ],
    segments: [{ start: 0, end: 1, tangentStart: up, tangentEnd: up }],
  }
  // Halfway along, the two control points at -50 weigh three quarters together, which puts the
  // peak at -37.5.
  expect(vectorNetworkBounds(arch)).toEqual({ x: 0, y: -37.5, width: 100, height: 37.5 })
})

test('a star alternates between its radii, and a polygon has at least three points', () => {
  const { add } = graphFixture()
  // With inner radius 0.5, the inner points lie 25 from the center (50, 50), so the sixth point,
  // opposite the top, is at y 75.
  const star = polygonPoints(add('STAR', { starInnerRadius: 0.5 }))
  expect([star.length, star[0], star[5]]).toEqual([
    10,
    closeTo({ x: 50, y: 0 }),
    closeTo({ x: 50, y: 75 }),
  ])
  expect(polygonPoints(add('POLYGON', { pointCount: 2 }))).toHaveLength(3)
})
