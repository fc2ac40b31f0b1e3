/*
 * Runs the structure commands through a real editor on small scenes and compares the resulting
 * document, selection and undo labels. `setUp` gives each test a fresh graph and its state before
 * any command, so an undo, a preview or a rejected move can be checked against the whole document.
 * Nodes are looked up by their id, which also serves as their initial name.
 */
import { expect, test } from 'vitest'
import { createScene } from '../../../render/testing/scene-fixture'
import { createEditor, type Editor } from '../../create-editor'
import { box, undoLabels } from '../../input/testing/input-fixture'
import { documentState } from '../../testing/editor-fixture'

/**
 * The frame is at 100, 100 and its child at 5, 5 within it, so on the page the child is at 105,
 * 105. Moves between parents are checked against these numbers.
 */
function setUp() {
  const { graph, pageId } = createScene(
    box('a', 0, 0, 10, 10),
    box('frame', 100, 100, 50, 50, { type: 'FRAME', children: [box('child', 5, 5, 10, 10)] }),
    box('locked', 0, 0, 10, 10, { locked: true }),
    box('section', 0, 0, 10, 10, { type: 'SECTION' }),
  )
  const node = (id: string) => graph.getNode(id)!
  return { editor: createEditor({ graph }), graph, pageId, node, before: documentState(graph) }
}

// The second list mixes the order, includes a child along with its frame, and has a locked node
// that must survive. Undo must bring back the child just once, and the selection in its original
// order.
test.each([[['a', 'frame']], [['section', 'child', 'frame', 'a', 'locked']]])(
  'undo of deleting %j restores the order and the selection',
  (ids) => {
    const { editor, graph, before } = setUp()
    editor.select(ids)
    editor.deleteSelected()
    expect(ids.filter((id) => graph.getNode(id))).toEqual(ids.filter((id) => id === 'locked'))
    expect([undoLabels(editor), editor.state.selectedIds.size]).toEqual([['Delete'], 0])
    editor.undoAction()
    expect([documentState(graph), [...editor.state.selectedIds]]).toEqual([before, ids])
  },
)

test('reorderChildWithUndo keeps x and y, and records only a real change', () => {
  const { editor, graph, pageId, node, before } = setUp()
  // Neither call changes anything: "a" is already at index 0, and a frame cannot move into its own
  // child.
  editor.reorderChildWithUndo('a', pageId, 0)
  editor.reorderChildWithUndo('frame', 'child', 0)
  expect(undoLabels(editor)).toEqual([])
  editor.reorderChildWithUndo('a', 'frame', 0)
  expect([node('frame').childIds, node('a').x]).toEqual([['a', 'child'], 0])
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

test('reparentNodes keeps page positions and does not move a section into a frame', () => {
  const { editor, node } = setUp()
  // The section is refused by the frame. "a" goes on top of the child, and its x becomes 0 - 100 =
  // -100 so that it stays in place on the page.
  editor.reparentNodes(['section', 'a'], 'frame')
  expect([node('frame').childIds, node('a').x]).toEqual([['child', 'a'], -100])
})

// A child moves along with its selected parent, so changing it as well would apply the command
// twice. Its own fields must therefore stay the same while the frame's change.
test.each<[string, (editor: Editor, ids: string[]) => void]>([
  ['nudgeSelected', (editor) => editor.nudgeSelected(1, 2)],
  ['moveToPage', (editor) => editor.moveToPage(editor.graph.addPage('Other').id)],
  ['reparentNodes', (editor, ids) => editor.reparentNodes(ids, 'section')],
  ['flipNodes', (editor, ids) => editor.flipNodes(ids, 'horizontal')],
  ['rotateNodes', (editor, ids) => editor.rotateNodes(ids, 90)],
])('%s skips a selected child whose parent is also selected', (_, command) => {
  const { editor, graph, before } = setUp()
  const ids = ['child', 'frame']
  editor.select(ids)
  command(editor, ids)
  // A nudge may still be pending, so it is completed before the document is read.
  editor.flushNudge()
  const after = documentState(graph)
  expect(after.frame).not.toEqual(before.frame)
  expect(after.child).toEqual(before.child)
})

test('toggles and renames record no undo entry; a blank name becomes the default', () => {
  const { editor, node } = setUp()
  editor.select(['a', 'locked'])
  // Each node flips by itself: "a" becomes locked while "locked" becomes unlocked.
  editor.toggleLock()
  editor.toggleVisibility()
  editor.renameNode('a', '  Logo ')
  editor.renameNode('locked', ' ')
  expect([node('a'), node('locked')]).toMatchObject([
    { name: 'Logo', locked: true, visible: false },
    { name: 'Rectangle', locked: false, visible: false },
  ])
  expect(undoLabels(editor)).toEqual([])
})

// The rightmost letter is the topmost child. The order of selecting does not matter: bringing "ca"
// to the front gives "bdac", with a still below c. Nodes that are already on top stay there and
// leave nothing to undo.
test.each([
  ['bringForward', 'ab', 'cabd'],
  ['bringForward', 'ad', 'bacd'],
  ['bringForward', 'cd', 'abcd'],
  ['sendBackward', 'cd', 'acdb'],
  ['bringToFront', 'ca', 'bdac'],
  ['sendToBack', 'db', 'bdac'],
] as const)('%s of %s gives %s', (command, selected, expected) => {
  const { graph, pageId } = createScene(...[...'abcd'].map((id) => box(id, 0, 0, 1, 1)))
  const editor = createEditor({ graph })
  editor.select([...selected])
  editor[command]()
  expect(graph.getNode(pageId)!.childIds.join('')).toBe(expected)
  expect(editor.undo.canUndo).toBe(expected !== 'abcd')
})

test('moveToPage keeps page positions, clears the selection and stays on the page', () => {
  const { editor, graph, pageId, node } = setUp()
  const other = graph.addPage('Other')
  editor.select(['child'])
  // A frame is not a page, so the call is ignored and the selection survives.
  editor.moveToPage('frame')
  expect(editor.state.selectedIds.size).toBe(1)
  editor.moveToPage(other.id)
  expect(node('child')).toMatchObject({ parentId: other.id, x: 105, y: 105 })
  expect([editor.state.selectedIds.size, editor.state.currentPageId]).toEqual([0, pageId])
})

// In "frame" the first case replaces just the "a", giving "fr" + "Card 10" + "me". In the third,
// "$2" drops the first letter, which leaves nothing of "a", so it gets the default name.
test.each([
  [{ match: 'a', replacement: 'Card $nn', startNumber: 9.7 }, ['Card 09', 'frCard 10me', 'child']],
  [{ replacement: '$& $N' }, ['a 3', 'frame 2', 'child 1']],
  [{ match: '(.)(.*)', replacement: '$2' }, ['Rectangle', 'rame', 'hild']],
  [{ replacement: '$nn', startNumber: -1 }, ['-01', '00', '01']],
  [{ match: '(', replacement: 'x' }, ['a', 'frame', 'child']],
])('renameSelected(%j)', (options, names) => {
  const { editor, graph, node, before } = setUp()
  const ids = ['a', 'frame', 'child']
  editor.select(ids)
  const { error } = editor.previewRenameSelected(options)
  expect(error).toBe('match' in options && options.match === '(' ? 'invalid-pattern' : null)
  // Previewing must not touch the document.
  expect(documentState(graph)).toEqual(before)
  editor.renameSelected(options)
  expect(ids.map((id) => node(id).name)).toEqual(names)
  expect(undoLabels(editor)).toEqual(error ? [] : ['Rename selection'])
})
