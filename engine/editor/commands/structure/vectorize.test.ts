/*
 * Checks that a rectangle can be replaced with a frame of paths traced from an SVG. The cases
 * cover where the frame and its vectors end up, and how stacking order, undo and redo behave. Each
 * test starts from a 200 by 100 box at (5, 7) with an ellipse above it.
 */
import { expect, test } from 'vitest'
import type { SceneNode } from '../../../document/records/scene-node'
import { parseSvg } from '../../../render/svg/import/parse-svg'
import { documentState, editorFixture } from '../../testing/editor-fixture'

const traced = parseSvg(
  '<svg width="200" height="100"><path d="M10 10h20v50H10z"/><path d="M40 10h20v50H40z"/></svg>',
)!

function setUp(fields: Partial<SceneNode> = {}) {
  const { editor, state } = editorFixture()
  const { graph } = editor
  const box = { x: 5, y: 7, width: 200, height: 100 }
  const image = graph.createNode('RECTANGLE', state.currentPageId, { ...box, ...fields })
  const above = graph.createNode('ELLIPSE', state.currentPageId)
  return { editor, state, graph, image, above }
}

// The paths span 10 to 60 both ways, so the cropped frame starts at 5 + 10 = 15 and 7 + 10 = 17,
// and the second path moves from 40 to 30. Mirrored, the left edge is 5 + 200 - 60 = 145.
test.each([
  ['is cropped to the paths', {}, { x: 15, y: 17, width: 50, height: 50 }, [0, 30]],
  ['is cropped on the other side when flipped', { flipX: true }, { x: 145, y: 17 }, [0, 30]],
  ['keeps its box when rotated', { rotation: 15 }, { x: 5, width: 200, rotation: 15 }, [10, 40]],
  ['clips when it had rounded corners', { cornerRadius: 4 }, { clipsContent: true }, [0, 30]],
])('a vectorized image %s', (_name, fields, frameFields, vectorXs) => {
  const { editor, graph, image } = setUp(fields)
  const frameId = editor.replaceNodeWithVectorFrame(image.id, traced)!
  expect(graph.getNode(frameId)).toMatchObject({ type: 'FRAME', name: image.name, ...frameFields })
  expect(graph.getChildren(frameId).map(({ x }) => x)).toEqual(vectorXs)
})

test('vectorizing keeps the stacking order, is one undo step, and needs a path', () => {
  const { editor, state, graph, image, above } = setUp()
  const before = documentState(graph)
  // This refused call comes after `before` was captured, so any change it made would show up in
  // the comparison after the undo.
  expect(editor.replaceNodeWithVectorFrame(image.id, { ...traced, paths: [] })).toBeNull()

  const frameId = editor.replaceNodeWithVectorFrame(image.id, traced)
  expect(graph.getNode(state.currentPageId)?.childIds).toEqual([frameId, above.id])
  const after = documentState(graph)
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
  editor.redoAction()
  expect(documentState(graph)).toEqual(after)
})
