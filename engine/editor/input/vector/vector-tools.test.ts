/*
 * Drives the pen and node editing through simulated mouse input and checks the resulting path
 * data, hover state, selection and undo steps. Each group has a setup helper: penAfter clicks a
 * path with the pen, and editing opens a vector by double click. Both hand out live state objects,
 * which the tests read again after further input. Mouse positions are page units, which equal
 * screen pixels until a test calls setZoom.
 */
import { describe, expect, test } from 'vitest'
import { pathDataToVectorNetwork } from '../../../render/paths/parse-path-data'
import { vectorNetworkToPathData } from '../../../render/paths/write-path-data'
import { withNodeEditing } from '../../with-node-editing'
import { box, createInputFixture, undoLabels, type XY } from '../testing/input-fixture'

const ALT = { altKey: true }
const META = { metaOrCtrlKey: true }
const SHIFT = { shiftKey: true }
const SPACE = { spaceKey: true }

describe('the pen', () => {
  // `pen` is read once, after the clicks. Without points no path has been started yet, so tests
  // that pass none must not use it.
  async function penAfter(...points: XY[]) {
    const fixture = await createInputFixture([])
    const { editor, mouse } = fixture
    editor.setTool('PEN')
    for (const point of points) mouse.click(point)
    // A function, because the selected node with the path exists only after the pen has committed.
    const committedPath = () => vectorNetworkToPathData(editor.getSelectedNode()!.vectorNetwork!)[0]
    return { ...fixture, pen: editor.state.penState!, committedPath }
  }

  test('a click 7 units from the first vertex closes the path; one 9 units away does not', async () => {
    const { editor, mouse, pen, input, committedPath } = await penAfter(
      [0, 0],
      [100, 0],
      [100, 100],
    )
    // The limit is 8 pixels, so 9 units at 100 % don't close, and the click below adds a fourth
    // vertex there.
    mouse.move([0, 9])
    expect([pen.closingToFirst, input.state.getState().cursorOverride]).toEqual([
      false,
      'crosshair',
    ])
    mouse.click([0, 9])
    mouse.move([7, 0])
    expect([pen.closingToFirst, editor.state.penCursorX]).toEqual([true, 7])
    mouse.click([7, 0])
    expect([committedPath(), editor.state.activeTool]).toEqual([
      'M0 0L100 0L100 100L0 9L0 0Z',
      'SELECT',
    ])
  })

  test('at 800 % the path is closed at the same distance on the screen', async () => {
    const { mouse, pen, setZoom } = await penAfter([0, 0], [100, 0], [100, 100])
    setZoom(8)
    const closes = (x: number) => {
      mouse.move([x, 0])
      return pen.closingToFirst
    }
    // 1.1 units are 8.8 pixels at this zoom and 0.9 units are 7.2, on either side of the limit of
    // 8.
    expect([closes(1.1), closes(0.9)]).toEqual([false, true])
  })

  test("a closing drag shapes the last segment and keeps the other vertices' handles", async () => {
    const { mouse, committedPath } = await penAfter()
    mouse.drag([0, 0], [20, 0])
    mouse.click([100, 0])
    // The handle (-30, 0) is mirrored to (30, 0) on the incoming segment, hence the control point
    // 130 100.
    mouse.drag([100, 100], [70, 100])
    // Pressed 1.4 units from the first vertex, so it closes. The tangent is measured from that
    // vertex, not from the press, which gives 0 40, while the first segment keeps its handle at 20
    // 0.
    mouse.drag([1, 1], [0, 40])
    expect(committedPath()).toMatch(
      /^M0 0C20 0 100 0 100 0C100 0 130 100 100 100C70 100 0 40 0 0Z$/,
    )
  })

  test.each([
    ['mirrored', {}, { x: 30, y: 40 }, { x: -30, y: -40 }],
    ['independent with Alt', ALT, { x: 30, y: 40 }, { x: -3, y: 0 }],
    ['in line with Meta', META, { x: 30, y: 0 }, { x: -3, y: 0 }],
  ])('past 2 units a drag pulls handles: %s', async (_name, keys, dragged, opposite) => {
    const { mouse, pen } = await penAfter([0, 0])
    mouse.down([100, 0])
    mouse.move([102, 0])
    // Exactly 2 pixels still lie within the dead zone.
    expect(pen.dragTangent).toBeNull()
    // Sets the opposite handle to (-3, 0), the value that the modifier keys then freeze. Meta also
    // projects the dragged handle onto that line, so (30, 40) becomes (30, 0).
    mouse.move([103, 0])
    mouse.move([130, 40], keys)
    expect([pen.dragTangent, pen.segments[0]!.tangentEnd]).toEqual([dragged, opposite])
  })

  test('Space moves the vertex, and the handle continues from there, also without a segment', async () => {
    const { editor, mouse } = await penAfter()
    mouse.down([0, 0])
    // Fixes the offset from the pointer to the vertex at (-10, 0), so the next move, to (60, 50),
    // puts the vertex at (50, 50).
    mouse.move([10, 0], SPACE)
    mouse.move([60, 50], SPACE)
    mouse.move([70, 50], ALT)
    expect(editor.state.penState).toMatchObject({
      vertices: [{ x: 50, y: 50 }],
      dragTangent: { x: 20, y: 0 },
    })
  })
})

describe('node editing', () => {
  const vector = (pathData: string) =>
    box('path', 0, 0, 200, 100, {
      type: 'VECTOR',
      vectorNetwork: pathDataToVectorNetwork(pathData),
    })

  async function editing(pathData: string) {
    const fixture = await createInputFixture([vector(pathData)])
    const editor = withNodeEditing(fixture.editor)
    fixture.mouse.doubleClick([60, 70])
    const edit = editor.state.nodeEditState!
    // Reads the same object throughout, so undo has to restore the edit state in place for these
    // tests to pass.
    return { ...fixture, edit, path: () => vectorNetworkToPathData(edit).join('') }
  }

  test('a plain editor ignores a double click on a vector', async () => {
    const { editor, mouse } = await createInputFixture([vector('M0 0L200 100')])
    mouse.doubleClick([60, 70])
    expect(editor.state.nodeEditState).toBeUndefined()
  })

  test('selected vertices move together; hits use screen pixels; a press elsewhere exits', async () => {
    const { editor, mouse, path, setZoom } = await editing('M0 0L100 0L200 100')
    setZoom(2)
    // At zoom 2 this is 6 pixels from the vertex and hits it; the last click, 5 units or 10 pixels
    // away, misses.
    mouse.doubleClick([3, 0])
    mouse.click([100, 3], SHIFT)
    mouse.drag([0, 0], [10, 20])
    expect(path()).toBe('M10 20L110 20L200 100')
    mouse.click([205, 100])
    expect([editor.state.nodeEditState, undoLabels(editor)]).toEqual([null, ['Edit vector']])
  })

  test('an endpoint dropped on the other closes the path, in one step', async () => {
    const { editor, mouse, path } = await editing('M0 0L100 0L200 100L0 100')
    // Dropped 5.8 units from the first vertex. The closed path ends exactly on that vertex, and a
    // single undo takes back both the move and the join.
    mouse.drag([0, 100], [3, 5])
    expect(path()).toBe('M0 0L100 0L200 100L0 0Z')
    editor.undoAction()
    expect(path()).toBe('M0 0L100 0L200 100L0 100')
  })

  test('undo during a drag ends the drag and takes it back', async () => {
    const { editor, input, mouse, path } = await editing('M0 0L200 100')
    // Releases the input before history changes. Without this the move to (60, 60) would still
    // drag the vertex.
    editor.onEditorEvent('history:will-change', input.release)
    mouse.down([0, 0])
    mouse.move([50, 50])
    editor.undoAction()
    mouse.move([60, 60])
    expect(path()).toBe('M0 0L200 100')
  })

  test.each([
    [{}, 'M0 0C0 0 80 30 100 0C120 -30 100 100 100 100'],
    [ALT, 'M0 0C0 0 80 30 100 0L100 100'],
  ])(
    'a Meta-drag with %o bends the segment that it starts along; a Meta-click makes a sharp corner',
    async (keys, bent) => {
      const { mouse, path } = await editing('M0 0L100 0L100 100')
      mouse.down([100, 0], META)
      // These three moves fill the samples and lock the mode. They point left, along the segment
      // to (0, 0) rather than the one to (100, 100).
      for (const x of [97, 94, 91]) mouse.move([x, 1], keys)
      // Alt is no longer held here, yet the bend stays independent because the mode is locked.
      mouse.move([80, 30])
      mouse.up()
      expect(path()).toBe(bent)
      mouse.click([100, 0], META)
      expect(path()).toBe('M0 0L100 0L100 100')
    },
  )

  test('a shown handle is hovered and dragged, with Shift along its own line', async () => {
    const { mouse, edit, path } = await editing('M0 0C0 0 70 0 100 0C130 0 200 100 200 100')
    edit.vertices[1]!.handleMirroring = 'ANGLE_AND_LENGTH'
    mouse.move([130, 0])
    // The handle isn't shown until its vertex is selected, so it can't be hovered.
    expect(edit.hoveredHandleInfo).toBeNull()
    mouse.click([100, 0])
    mouse.move([133, 4])
    expect(edit.hoveredHandleInfo).toEqual({ segmentIndex: 1, tangentField: 'tangentStart' })
    mouse.down([133, 4])
    // A press on the handle replaces the vertex selection, and the drag still works.
    expect([[...edit.selectedHandles], edit.selectedVertexIndices.size]).toEqual([
      ['1:tangentStart'],
      0,
    ])
    // The pointer is at (50, 20) from the vertex. Shift projects that onto the horizontal handle,
    // giving (50, 0), and the opposite handle mirrors it.
    mouse.move([150, 20], SHIFT)
    expect(path()).toBe('M0 0C0 0 50 0 100 0C150 0 200 100 200 100')
    mouse.move([150, 20])
    expect(path()).toBe('M0 0C0 0 50 -20 100 0C150 20 200 100 200 100')
  })
})
