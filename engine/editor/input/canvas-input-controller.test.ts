/*
 * Plays 200 random steps on one canvas for each of eight seeds, mixing gestures with tool changes,
 * undo, delete and other commands that cut into them. Afterwards it closes whatever is still open
 * and checks that no batch or overlay hint remains. Undoing every entry must then give back the
 * first document, and redoing them the last.
 */
import { expect, test } from 'vitest'
import { localToPage, nodeHandlePoints } from '../../document/geometry/node-transform'
import { seededRandom } from '../../document/testing/seeded-random'
import { documentState } from '../testing/editor-fixture'
import { MouseButton } from './pointer-sample'
import { box, createInputFixture, type XY } from './testing/input-fixture'

const TOOLS = ['RECTANGLE', 'LINE', 'FRAME', 'SECTION', 'TEXT', 'HAND'] as const

/**
 * The layers fill x 0 to 430 and y 0 to 380, so points from `anywhere` can hit each of them as
 * well as empty page.
 */
const scene = () => [
  box('frame', 0, 0, 250, 250, {
    type: 'FRAME',
    children: [box('a', 20, 20, 90, 90), box('b', 120, 120, 90, 90, { rotation: 30, flipX: true })],
  }),
  box('group', 280, 0, 150, 150, {
    type: 'GROUP',
    rotation: 10,
    children: [box('c', 0, 0, 150, 70), box('d', 0, 80, 150, 70)],
  }),
  box('row', 0, 280, 250, 100, {
    type: 'FRAME',
    layoutMode: 'HORIZONTAL',
    children: [
      box('e', 0, 0, 100, 100),
      box('f', 100, 0, 100, 100),
      box('badge', 150, 50, 80, 40, { layoutPositioning: 'ABSOLUTE' }),
    ],
  }),
  box('text', 280, 200, 150, 80, { type: 'TEXT', text: 'some words' }),
  box('line', 300, 180, 80, 0, { type: 'LINE' }),
  box('locked', 280, 300, 150, 80, { locked: true }),
]

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'random gestures and interruptions leave nothing half done (seed %d)',
  async (seed) => {
    const { mouse, editor, graph, input } = await createInputFixture(scene())
    const { float, chance, pick } = seededRandom(seed)
    const keys = () => ({ shiftKey: chance(0.2), altKey: chance(0.15) })
    const anywhere = (): XY => [float(0, 450), float(0, 400)]
    // The point 24 units above the middle of the top edge is listed twice, which makes it likelier
    // than any single handle. Without one selected node there are no handles to aim at.
    const onHandle = (): XY => {
      const node = editor.getSelectedNode()
      if (!node) return anywhere()
      const knob = localToPage(node, graph, { x: node.width / 2, y: -24 })
      const { x, y } = pick([knob, knob, ...Object.values(nodeHandlePoints(node, graph))])
      return [x, y]
    }
    // Leaves the button down on purpose, so that the next step interrupts the drag.
    const drag = () => {
      mouse.down(pick([anywhere, anywhere, onHandle])(), keys())
      mouse.move(anywhere(), keys())
    }
    // Of the 19 entries 8 start a drag and 2 release it, so most drags meet some other step first.
    const steps = [
      ...Array.from({ length: 8 }, () => drag),
      mouse.up,
      mouse.up,
      () => mouse.move(anywhere(), keys()),
      () => mouse.down(anywhere(), { button: MouseButton.middle }),
      () => mouse.doubleClick(anywhere()),
      () => editor.setTool(pick(TOOLS)),
      () => editor.setTool('SELECT'),
      () => pick([editor.undoAction, editor.redoAction, editor.deleteSelected])(),
      () => editor.nudgeSelected(pick([-10, 1]), 1),
      () => editor.alignNodes([...editor.state.selectedIds], 'vertical', pick(['min', 'center'])),
      () => pick([editor.bringToFront, editor.sendBackward, editor.duplicateSelected])(),
    ]
    // `attachCanvasInput` and `attachTextEditInput` add these listeners for a real canvas.
    editor.onEditorEvent('history:will-change', input.release)
    editor.onEditorEvent('history:will-change', editor.commitTextEdit)

    const before = documentState(graph)
    for (let step = 0; step < 200; step++) pick(steps)()
    // The release comes before the text commit, because finishing a drawn text starts editing it.
    mouse.up()
    editor.commitTextEdit()
    editor.flushNudge()
    expect(editor.undo.isBatching).toBe(false)
    expect(editor.state).toMatchObject({
      snapGuides: [],
      marquee: null,
      rotationPreview: null,
      dropTargetId: null,
      layoutInsertIndicator: null,
    })

    const after = documentState(graph)
    const entryCount = editor.undo.undoStack.length
    // Keeps the undo and redo checks below from passing on a nearly empty history.
    expect(entryCount).toBeGreaterThan(10)
    for (let entry = 0; entry < entryCount; entry++) editor.undoAction()
    expect(documentState(graph)).toEqual(before)
    for (let entry = 0; entry < entryCount; entry++) editor.redoAction()
    expect(documentState(graph)).toEqual(after)
  },
)
