/*
 * Drives the canvas with simulated presses, moves and drags and checks the selection, the entered
 * container, hovering and text editing that result. Each test builds its own small scene, so
 * coordinates in the calls refer to the boxes declared just above them. Several tests also check
 * that nothing was added to the undo history or that the scene version stayed the same.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { localToPage } from '../../document/geometry/node-transform'
import { box, createInputFixture, undoLabels } from './testing/input-fixture'

// The spy on `performance.now` would otherwise freeze the clock for later tests.
afterEach(() => vi.restoreAllMocks())

const group = (id: string, x: number, children: ReturnType<typeof box>[]) =>
  box(id, x, 0, 200, 200, { type: 'GROUP', children })
const text = (id: string, x: number, y: number, fields = {}) =>
  box(id, x, y, 200, 40, { type: 'TEXT', text: 'alpha beta', fontSize: 30, ...fields })

test('a click selects, Shift toggles, and a click on a member keeps the selection', async () => {
  const { mouse, selection, editor } = await createInputFixture([
    box('a', 0, 0, 50, 50),
    box('b', 100, 0, 50, 50),
  ])
  mouse.click([25, 25])
  mouse.click([125, 25], { shiftKey: true })
  // A plain click on `a`, which is already selected, must not reduce the selection to that node.
  mouse.click([25, 25])
  expect(selection()).toEqual(['a', 'b'])
  mouse.click([25, 25], { shiftKey: true })
  expect(selection()).toEqual(['b'])
  mouse.click([400, 400])
  expect(selection()).toEqual([])
  expect(undoLabels(editor)).toEqual([])
})

test('a marquee selects what it overlaps, except locked and hidden nodes', async () => {
  const { mouse, selection, editor } = await createInputFixture([
    box('overlapped', 0, 0, 50, 50),
    box('touched', 100, 0, 50, 50),
    box('locked', 60, 0, 20, 50, { locked: true }),
    box('hidden', 60, 0, 20, 50, { visible: false }),
  ])
  // Dragging up and left still gives a marquee with positive size: from 100 to 40 across and 200
  // to 40 down makes 60 by 160. The box `touched` starts at x = 100 and shares only an edge with
  // it, so it stays unselected.
  mouse.down([100, 200])
  mouse.move([40, 40])
  expect(editor.state.marquee).toEqual({ x: 40, y: 40, width: 60, height: 160 })
  mouse.up()
  expect([selection(), editor.state.marquee]).toEqual([['overlapped'], null])
})

test('a double click enters a group and a click outside leaves it', async () => {
  const { mouse, selection, editor } = await createInputFixture([
    group('group', 0, [box('child', 0, 0, 50, 50)]),
    box('other', 300, 0, 50, 50),
  ])
  mouse.doubleClick([25, 25])
  expect([selection(), editor.state.enteredContainerId]).toEqual([['child'], 'group'])
  // This point is inside the 200 by 200 group but off its child, so the selection is cleared and
  // the group stays entered. The click on `other` is what leaves it.
  mouse.click([150, 150])
  expect([selection(), editor.state.enteredContainerId]).toEqual([[], 'group'])
  mouse.click([325, 25])
  expect([selection(), editor.state.enteredContainerId]).toEqual([['other'], null])
})

test('protected nodes are selected, but never entered, moved, resized or rotated', async () => {
  const { mouse, selection, editor, node, input } = await createInputFixture([
    box('fixed', 0, 0, 400, 400, {
      type: 'FRAME',
      fills: [],
      children: [
        group('inner', 0, [box('leaf', 0, 0, 50, 50)]),
        box('background', 250, 250, 100, 100),
      ],
    }),
  ])
  editor.state.protectedNodeIds = new Set(['fixed', 'background'])
  // A plain drag must not move the node, and the drag with Alt must not leave a copy selected.
  mouse.drag([300, 300], [330, 330])
  mouse.drag([330, 330], [300, 300], { altKey: true })
  expect(selection()).toEqual(['background'])
  // This is the bottom right corner of `background`, where no resize cursor may appear. The two
  // drags that follow try to resize from that corner and to rotate from 24 above the middle of the
  // top edge.
  mouse.move([350, 350])
  expect(input.state.getState().cursorOverride).toBeNull()
  mouse.drag([350, 350], [380, 380])
  mouse.drag([300, 226], [380, 300])
  expect(node('background')).toMatchObject({ x: 250, width: 100, rotation: 0 })
  expect(undoLabels(editor)).toEqual([])

  // A protected frame can't be entered, but protection does not pass to its children, so a double
  // click still enters `inner`.
  editor.enterContainer('fixed')
  expect(editor.state.enteredContainerId).toBeNull()
  mouse.doubleClick([25, 25])
  expect(editor.state.enteredContainerId).toBe('inner')
  mouse.click([300, 300])
  expect([selection(), editor.state.enteredContainerId]).toEqual([['background'], null])
})

test('hovering highlights unselected nodes with a repaint only', async () => {
  const { mouse, editor, input } = await createInputFixture([
    box('a', 0, 0, 50, 50),
    box('b', 100, 0, 50, 50),
  ])
  const { sceneVersion } = editor.state
  mouse.click([25, 25])
  mouse.move([25, 25])
  // The pointer is over `a`, which is selected and therefore not highlighted.
  expect(editor.state.hoveredNodeId).toBeNull()
  mouse.move([125, 25])
  expect(editor.state.hoveredNodeId).toBe('b')
  input.leave()
  mouse.drag([300, 300], [10, 10])
  expect(editor.state).toMatchObject({ hoveredNodeId: null, sceneVersion })
})

test('clicks in a rotated, flipped text place the caret, then select the word, then all', async () => {
  const { mouse, editor, graph, node } = await createInputFixture([
    text('text', 100, 100, { rotation: 70, flipX: true }),
  ])
  // Local points halfway down the 40 high text are mapped to the page, so the clicks land on the
  // intended letters despite the rotation and flip.
  const at = (x: number) =>
    Object.values(localToPage(node('text'), graph, { x, y: 20 })) as [number, number]
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  mouse.doubleClick(at(30))
  const textEditor = editor.textEditor!
  expect(textEditor.getSelectedText()).toBe('alpha')

  const selectedAfterClick = (time: number, x: number) => {
    now.mockReturnValue(time)
    mouse.click(at(x))
    return textEditor.getSelectedText()
  }
  // Clicks 100 ms apart at one point count as one, two and three. The pause since the double click
  // at time 0 is long enough to start a new count.
  expect([1000, 1100, 1200].map((time) => selectedAfterClick(time, 110))).toEqual([
    '',
    'beta',
    'alpha beta',
  ])
  // These clicks share one time but lie 8 apart, so each counts as a first click and only places
  // the caret.
  expect([100, 108, 116].map((x) => selectedAfterClick(2000, x))).toEqual(['', '', ''])
  mouse.drag(at(1), at(190))
  expect(textEditor.getSelectedText()).toBe('alpha beta')
})

test('a press on another text edits that one; elsewhere it commits; locked text is not edited', async () => {
  const { mouse, editor, selection } = await createInputFixture([
    text('first', 0, 0),
    text('second', 0, 100),
    text('locked', 0, 200, { locked: true }),
  ])
  mouse.doubleClick([30, 20])
  // One press is enough here: it commits `first` and selects the word under the pointer in
  // `second`.
  mouse.click([110, 120])
  expect([editor.state.editingTextId, editor.textEditor?.getSelectedText()]).toEqual([
    'second',
    'beta',
  ])
  mouse.doubleClick([30, 220])
  expect([editor.state.editingTextId, selection()]).toEqual([null, ['locked']])
})
