/*
 * Tests the commands that put nodes into a container or take them out again: grouping, component
 * sets, auto layout, boolean operations and ungrouping. Most cases work on four rectangles inside
 * a rotated frame, so that a mistake in converting between parent and page coordinates shows up.
 * Undo is checked by comparing whole document states, and the last test checks that refused
 * commands leave no trace.
 */
import { expect, test } from 'vitest'
import { absoluteTransform } from '../../../document/geometry/node-transform'
import type { SceneNode } from '../../../document/records/scene-node'
import { geometryPath, redFills } from '../../../document/testing/graph-fixture'
import { undoLabels } from '../../input/testing/input-fixture'
import { documentState, editorFixture } from '../../testing/editor-fixture'

function setUp() {
  const fixture = editorFixture()
  const { add, graph } = fixture
  const frame = add('FRAME', { x: 500, y: 50, rotation: 30 })
  const child = (x: number, fields: Partial<SceneNode> = {}) =>
    add('RECTANGLE', { x, y: 10, width: 40, height: 20, ...fields }, frame)
  const nodes = [child(0), child(50, { rotation: 90, fills: redFills() }), child(100), child(150)]
  const transformOf = (node: SceneNode) => absoluteTransform(node, graph)
  return {
    ...fixture,
    frame,
    ids: nodes.map(({ id }) => id) as [string, string, string, string],
    /** Returns a check that the children are still where they are on the page now. */
    rememberPlaces() {
      // The transforms are compared approximately, because turning by angles such as 30 degrees
      // leaves rounding errors.
      const places = nodes.map((node) => transformOf(node).map((it) => expect.closeTo(it)))
      return () => expect(nodes.map(transformOf)).toEqual(places)
    },
  }
}

// The box is the union of the unrotated boxes of `b` (50 to 90) and `d` (150 to 190), hence x 50
// and width 140, although `b` is turned by 90 degrees.
test('a group takes the lowest index and the selection order, and moves nothing', () => {
  const { editor, graph, frame, ids, rememberPlaces, state } = setUp()
  const [a, b, c, d] = ids
  const [before, expectSamePlaces] = [documentState(graph), rememberPlaces()]
  editor.select([d, b])
  const id = editor.groupSelected()!
  expect(graph.getNode(id)).toMatchObject({ name: 'Group', x: 50, width: 140, childIds: [d, b] })
  expect([frame.childIds, [...state.selectedIds]]).toEqual([[a, id, c], [id]])
  expectSamePlaces()

  // Renaming adds no undo entry, so the redo has to bring back the group as it was when it was
  // undone, not as it was created.
  editor.renameNode(id, 'Logo')
  editor.undoAction()
  expect([documentState(graph), [...state.selectedIds]]).toEqual([before, [d, b]])
  editor.redoAction()
  expect([graph.getNode(id)!.name, undoLabels(editor)]).toEqual(['Logo', ['Create group']])
})

// The two components span 300 by 100. A margin of 40 on each side makes that 380 by 180, starting
// at (-40, -40).
test('a component set is named after the first component and has a margin', () => {
  const { editor, graph, add } = editorFixture()
  const components = [0, 200].map((x) => add('COMPONENT', { x, name: `Button / ${x}` }))
  const set = graph.getNode(editor.wrapSelectionInContainer('COMPONENT_SET', components)!)
  expect(set).toMatchObject({ name: 'Button', x: -40, y: -40, width: 380, height: 180 })
  expect(undoLabels(editor)).toEqual(['Create component set'])
})

// The first case selects the children in reverse, which shows that position decides the order and
// not the selection. A single child gives a vertical layout even though it is wider than tall.
test.each([
  [[2, 0], 'HORIZONTAL'],
  [[0], 'VERTICAL'],
])('wrapInAutoLayout of children %j is %s and orders them by position', (indices, layoutMode) => {
  const { editor, graph, frame, ids } = setUp()
  const fillGeometry = [geometryPath(['moveTo', 40, 5])]
  // A stretched vector with its own geometry makes the state comparisons cover whatever the layout
  // changes in it, too.
  graph.updateNode(ids[0], { type: 'VECTOR', layoutAlignSelf: 'STRETCH', height: 5, fillGeometry })
  const before = documentState(graph)
  editor.select(indices.map((index) => ids[index]!))
  editor.wrapInAutoLayout()
  expect(graph.getChildren(frame.id).at(-1)).toMatchObject({
    layoutMode,
    childIds: indices.toSorted().map((index) => ids[index]),
  })
  const after = documentState(graph)
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
  editor.redoAction()
  expect(documentState(graph)).toEqual(after)
})

// The places are remembered after the group was turned or flipped, since that moves the children
// on the page. One child is flipped itself, so its own orientation has to be combined with the
// group's.
test.each([{}, { rotation: 25 }, { rotation: 25, flipY: true }])(
  'ungrouping a group with %j keeps its children in place on the page',
  (fields) => {
    const { editor, graph, frame, ids, rememberPlaces, state } = setUp()
    graph.updateNode(ids[1], { flipX: true })
    editor.select([ids[1], ids[2]])
    graph.updateNode(editor.groupSelected()!, fields)
    const [before, expectSamePlaces] = [documentState(graph), rememberPlaces()]
    editor.ungroupSelected()
    expect([frame.childIds, [...state.selectedIds]]).toEqual([ids, [ids[1], ids[2]]])
    expectSamePlaces()
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  },
)

// `ids[1]` is the one with red fills. It is selected first but lies above `ids[0]`, so the paint
// must follow the selection order and not the stacking order.
test('a boolean operation is painted like the first selected node', () => {
  const { editor, graph, ids } = setUp()
  editor.select([ids[1], ids[0]])
  expect(graph.getNode(editor.booleanOperationSelected('SUBTRACT')!)).toMatchObject({
    name: 'Subtract',
    booleanOperation: 'SUBTRACT',
    fills: redFills(),
    childIds: [ids[1], ids[0]],
  })
})

test('commands whose conditions are not met change nothing', async () => {
  const { editor, graph, add, addRenderer, ids } = setUp()
  const [a, b, locked, image] = ids
  const outsider = add('RECTANGLE').id
  graph.updateNode(locked, { locked: true })
  graph.updateNode(image, { fills: [{ ...redFills()[0]!, type: 'IMAGE' }] })
  const before = documentState(graph)
  const union = () => editor.booleanOperationSelected('UNION')
  editor.select([a])
  expect(editor.flattenSelected()).toBeNull()
  // Flattening was refused above while there was no renderer. With one added, the refusals below
  // depend on the selection alone.
  await addRenderer()
  for (const [command, selection] of [
    [editor.groupSelected, []],
    [editor.frameSelection, [a, outsider]],
    [editor.ungroupSelected, [a]],
    [union, [a]],
    [union, [a, locked]],
    [union, [a, image]],
    [editor.flattenSelected, [a, image]],
    [editor.outlineTextSelected, [a]],
    [editor.outlineStrokeSelected, [a, b]],
  ] as const) {
    // The commands are called detached from the editor, so they must work without `this`.
    editor.select(selection)
    expect(command()).toBeFalsy()
  }
  expect([documentState(graph), undoLabels(editor)]).toEqual([before, []])
})
