/*
 * Checks that gradients look the same after import and after being written back, by comparing
 * positions along the gradient at the node's corners. The wide 400 by 100 shape matters because
 * the engine's linear gradients depend on the node's proportions. Further cases cover the plain
 * inversion of radial gradients and sizes that are settled inside an instance.
 */
import { expect, test } from 'vitest'
import type { SceneNode } from '../../../document/records/scene-node'
import type { KiwiMatrix, KiwiPaint } from '../../kiwi/values'
import { exportNodeChanges } from '../export/export-node'
import { importFigDocument } from '../file/import-document'
import { change, documentChanges, findNode, guid, guidPath, instance } from '../testing/fig-fixture'

type Row = [number, number, number]

const matrix = ([m00, m01, m02]: Row, [m10, m11, m12]: Row): KiwiMatrix => ({
  m00,
  m01,
  m02,
  m10,
  m11,
  m12,
})
const gradient = (type: string, transform: KiwiMatrix): KiwiPaint[] => [
  { type, stops: [], transform },
]
const near = (values: number[]) => values.map((value) => expect.closeTo(value))

const WIDE = { x: 400, y: 100 }
/**
 * The position is 0.5u + 0.5v, so the top left has 0 and the bottom right 1. On a node that is not
 * square, these bands are not perpendicular to the gradient's line in pixels, which forces the
 * import to refit it.
 */
const DIAGONAL = matrix([0.5, 0.5, 0], [-0.5, 0.5, 0.5])

/** A linear fill's position at the top left, top right and bottom left, as the renderer draws it. */
function cornerPositions({ fills, width, height }: SceneNode): number[] {
  // The first column is the gradient's line and the last its start, both in unit coordinates.
  // Scaled to pixels, a corner is projected onto the line, giving 0 at the start and 1 at the end.
  const { m00, m10, m02, m12 } = fills[0]!.gradientTransform!
  const [dx, dy] = [m00 * width, m10 * height]
  const positionAt = (u: number, v: number) =>
    ((u - m02) * width * dx + (v - m12) * height * dy) / (dx ** 2 + dy ** 2)
  return [positionAt(0, 0), positionAt(1, 0), positionAt(0, 1)]
}

/** Imports a wide shape, and writes its fill as after an edit. */
function convert(fillPaints: KiwiPaint[]) {
  const graph = importFigDocument(documentChanges([change(1, 'STAR', { size: WIDE, fillPaints })]))
  const node = findNode(graph, 'n1')
  graph.updateNode(node.id, { fills: node.fills })
  return {
    node,
    written: exportNodeChanges(node, guid(0), 0, graph)[0]!.fillPaints![0]!.transform!,
  }
}

// The expected corners follow from the first row alone as m02, m00 + m02 and m01 + m02. For the
// row [2, 1, -1] that gives -1, 1 and 0.
test.each([
  ['top to bottom', matrix([0, 1, 0], [-1, 0, 1]), [0, 0, 1]],
  ['a diagonal', DIAGONAL, [0, 0.5, 0.5]],
  ['a matrix without a second row', matrix([2, 1, -1], [0, 0, 0]), [-1, 1, 0]],
  ['rows that are parallel but for rounding', matrix([0.1, 0.3, 0], [0.3, 0.9, 0]), [0, 0.1, 0.3]],
])('a linear gradient keeps its look on import and export: %s', (_, transform, corners) => {
  const { node, written } = convert(gradient('GRADIENT_LINEAR', transform))
  expect(cornerPositions(node)).toEqual(near(corners))
  const { m00, m01, m02 } = written
  // The written matrix is in the file's convention, so its first row gives the positions without
  // any projection.
  expect([m02, m00 + m02, m01 + m02]).toEqual(near(corners))
})

test('a radial gradient is inverted on import and export', () => {
  const transform = matrix([0.5, 0, 0.5], [0, 0.5, 0.5])
  const { node, written } = convert(gradient('GRADIENT_RADIAL', transform))
  // The file maps x to 0.5x + 0.5, whose inverse is 2x - 1.
  expect(node.fills[0]!.gradientTransform).toMatchObject({ m00: 2, m02: -1, m11: 2, m12: -1 })
  expect(written).toMatchObject({ m00: 0.5, m02: 0.5, m11: 0.5, m12: 0.5 })
})

test('a linear gradient inside an instance fits the size that the node ends up with', () => {
  const fillPaints = gradient('GRADIENT_LINEAR', DIAGONAL)
  const children = [change(2, 'STAR', { fillPaints }), change(3, 'STAR')]
  // The sizes of the instance's children arrive here, apart from their paints. Child 2 takes its
  // fill from the component and child 3 from an override, so both routes are covered.
  const derivedSymbolData = [2, 3].map((id) => ({ guidPath: guidPath(id), size: WIDE }))
  const graph = importFigDocument(
    documentChanges([
      change(1, 'SYMBOL', { children }),
      instance(4, 1, [{ guidPath: guidPath(3), fillPaints }], { derivedSymbolData }),
    ]),
  )
  // The corner positions do not depend on size in the file's convention, so the component's child
  // and the instance's children share the same expected values.
  for (const node of [findNode(graph, 'n2'), ...graph.getChildren(findNode(graph, 'n4').id)]) {
    expect(cornerPositions(node)).toEqual(near([0, 0.5, 0.5]))
  }
})
