/*
 * Draws a scene to pixels, runs a flatten or outline command on the selection, draws again and
 * expects a single vector to cover the same area. `setUp` builds the scene, selects its top nodes
 * and returns the editor with a `draw` function. The tests share one raster renderer, so `draw`
 * points it at its own graph and page before rendering. Further tests check the box, paint and
 * loops of the result, and that library objects are freed.
 */
import { afterAll, expect, test } from 'vitest'
import type { BooleanOperation } from '../../../document/records/scene-node'
import { setTextMeasurer } from '../../../layout/text-measurer'
import { pathDataToVectorNetwork } from '../../../render/paths/parse-path-data'
import {
  BLUE,
  createRasterRenderer,
  createScene,
  fill,
  framePixels,
  type NodeSpec,
  RED,
  stroke,
} from '../../../render/testing/scene-fixture'
import { trackLibraryObjects } from '../../../render/testing/track-library-objects'
import { createEditor } from '../../create-editor'
import { undoLabels } from '../../input/testing/input-fixture'
import { documentState } from '../../testing/editor-fixture'

const SIZE = 200

const renderer = await createRasterRenderer(SIZE)
afterAll(() => {
  setTextMeasurer(null)
  renderer.destroy()
})

function shape(
  type: NodeSpec['type'],
  x: number,
  y: number,
  fields: Partial<NodeSpec> = {},
): NodeSpec {
  return { type, x, y, width: 80, height: 60, fills: [fill(BLUE)], ...fields }
}

function boolean(booleanOperation: BooleanOperation, ...children: NodeSpec[]): NodeSpec {
  return shape('BOOLEAN_OPERATION', 5, 5, { booleanOperation, children })
}

function setUp(specs: NodeSpec[]) {
  const { graph, pageId, ids } = createScene(...specs)
  const editor = createEditor({ graph })
  editor.setGraphicsLibrary(renderer.graphicsLibrary, renderer)
  editor.select(ids)
  function draw(): Uint8Array {
    // An earlier scene or an edit may have left cached drawings in the shared renderer, so they
    // are dropped before the frame is drawn.
    renderer.invalidateGraph(graph)
    renderer.pageId = pageId
    renderer.showRulers = false
    renderer.render(graph, new Set(), undefined, editor.state.sceneVersion, 'scene')
    return framePixels(renderer)
  }
  return { editor, graph, draw }
}

/** Skips the pixels at an edge in `before`: edges are antialiased, and drawn glyphs are hinted. */
function countChangedPixels(before: Uint8Array, after: Uint8Array): number {
  const redAt = (pixels: Uint8Array, index: number) => pixels[index * 4]
  let count = 0
  for (let index = 0; index < SIZE * SIZE; index++) {
    const red = redAt(before, index)!
    // A neighbor outside the buffer reads as undefined, which differs from any number, so the
    // first and last rows count as edges.
    const isEdge = [-SIZE, -1, 1, SIZE].some((step) => redAt(before, index + step) !== red)
    // Red has to change by more than half of its 0 to 255 range, so slight differences in shading
    // do not count.
    if (!isEdge && Math.abs(redAt(after, index)! - red) > 127) count++
  }
  return count
}

/**
 * Both contours run in the same direction, so the inner 40 by 30 rectangle is a hole under the
 * even-odd rule but would be filled under the nonzero rule. A result that loses the rule shows up
 * as changed pixels.
 */
const RING = pathDataToVectorNetwork('M0 0H80V60H0Z M20 15H60V45H20Z', 'EVENODD')
const outlined = { fills: [], strokes: [stroke(8)] }
const stroked = shape('STAR', 20, 20, { strokes: [stroke(6)] })
/**
 * The ellipse spans x 30 to 60 and y 25 to 55, well inside the rectangle's 10 to 90 and 10 to 70,
 * so the subtraction leaves a hole and not a notch.
 */
const subtraction = boolean(
  'SUBTRACT',
  shape('RECTANGLE', 10, 10),
  shape('ELLIPSE', 30, 25, { width: 30, height: 30 }),
)
/**
 * The box leaves room around the two lines, so the outlines must reproduce the offsets of both
 * alignments.
 */
const text = shape('TEXT', 10, 20, {
  text: 'AVA To\nWave',
  fontSize: 48,
  width: 180,
  height: 160,
  textAlignHorizontal: 'CENTER',
  textAlignVertical: 'CENTER',
})
/**
 * Without fills, the strokes are all that is drawn. That is why the same group can serve for
 * flattening and for outlining strokes, and both must keep its pixels.
 */
const strokedGroup = shape('GROUP', 10, 10, {
  fills: [],
  rotation: 10,
  children: [
    shape('ELLIPSE', 20, 20, outlined),
    shape('RECTANGLE', 60, 50, outlined),
    shape('LINE', 20, 140, { ...outlined, height: 0 }),
  ],
})

test.each<
  [string, 'flattenSelected' | 'outlineTextSelected' | 'outlineStrokeSelected', NodeSpec[]]
>([
  ['a subtraction', 'flattenSelected', [subtraction]],
  [
    'nested booleans',
    'flattenSelected',
    [boolean('EXCLUDE', subtraction, shape('ELLIPSE', 50, 40))],
  ],
  ['a stroked boolean', 'flattenSelected', [{ ...subtraction, strokes: [stroke(6)] }]],
  ['an even-odd vector', 'flattenSelected', [shape('VECTOR', 10, 10, { vectorNetwork: RING })]],
  [
    'an even-odd vector over a shape',
    'flattenSelected',
    [shape('VECTOR', 10, 10, { vectorNetwork: RING }), shape('ELLIPSE', 50, 30)],
  ],
  [
    'a flipped, rotated shape over another',
    'flattenSelected',
    [
      shape('POLYGON', 40, 40, { pointCount: 3, rotation: 20, flipX: true }),
      shape('RECTANGLE', 70, 70),
    ],
  ],
  [
    'a ring segment',
    'flattenSelected',
    [shape('ELLIPSE', 40, 40, { arcData: { startingAngle: 0, endingAngle: 4, innerRadius: 0.5 } })],
  ],
  [
    'a group with a hidden child',
    'flattenSelected',
    [
      shape('GROUP', 20, 20, {
        fills: [],
        flipY: true,
        children: [stroked, shape('RECTANGLE', 90, 0, { visible: false })],
      }),
    ],
  ],
  [
    'a filled and stroked frame',
    'flattenSelected',
    [
      shape('FRAME', 20, 20, {
        strokes: [stroke(6)],
        cornerRadius: 12,
        children: [shape('ELLIPSE', 60, 60)],
      }),
    ],
  ],
  ['shapes without a fill', 'flattenSelected', [strokedGroup]],
  ['the strokes of a group', 'outlineStrokeSelected', [strokedGroup]],
  ['centered text', 'outlineTextSelected', [text]],
])('%s covers the same pixels after %s', (_name, command, specs) => {
  const { editor, graph, draw } = setUp(specs)
  const [before, pixels] = [documentState(graph), draw()]
  // Compares the drawing with an all-white frame: an empty drawing would let the later comparison
  // pass without proving anything.
  expect(countChangedPixels(pixels, new Uint8Array(pixels.length).fill(255))).toBeGreaterThan(500)
  const id = editor[command]()!
  // The array must match in length too, so the originals are gone from the page. The vector is
  // named after the undo label, and it has no strokes because their area is now part of its fill.
  expect(editor.getChildren(editor.state.currentPageId)).toMatchObject([
    { id, type: 'VECTOR', name: undoLabels(editor)[0], strokes: [] },
  ])
  expect(countChangedPixels(pixels, draw())).toBe(0)
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

// The curve's control points reach y = 80, but the curve itself peaks halfway at 0.375 * 80 +
// 0.375 * 80 = 60, so a box around the control points would be too high.
test("the vector's box is tight, and outlining a filled shape's stroke gives a ring in the stroke's color", () => {
  const curve = pathDataToVectorNetwork('M0 0C0 80 80 80 80 0Z')
  const flat = setUp([shape('VECTOR', 10, 20, { vectorNetwork: curve })])
  expect(flat.graph.getNode(flat.editor.flattenSelected()!)).toMatchObject({
    x: 10,
    y: 20,
    height: 60,
  })

  const strokes = [stroke(4, { color: RED, opacity: 0.5 })]
  const { editor, graph } = setUp([shape('RECTANGLE', 10, 20, { strokes })])
  const vector = graph.getNode(editor.outlineStrokeSelected()!)!
  // Half of the 4 wide stroke lies outside the 80 by 60 rectangle: the box starts 2 earlier and
  // grows by 4 in both directions.
  expect(vector).toMatchObject({ x: 8, y: 18, width: 84, height: 64 })
  expect(vector.fills).toMatchObject([{ color: RED, opacity: 0.5 }])
  // One loop is the outer edge of the stroke, the other its inner edge.
  expect(vector.vectorNetwork!.regions[0]!.loops).toHaveLength(2)
})

test('flattening frees its paths, also when it gives up', () => {
  const { editor } = setUp([boolean('UNION', stroked, subtraction), strokedGroup])
  const liveObjects = trackLibraryObjects(renderer.graphicsLibrary)
  expect(editor.flattenSelected()).not.toBeNull()
  // The union has no children, so there is nothing to flatten it to and the command returns null.
  expect(setUp([stroked, boolean('UNION')]).editor.flattenSelected()).toBeNull()
  expect(liveObjects()).toEqual([])
})
