/*
 * Tests the shape commands through the editor fixture: creating shapes, drawing with the pen,
 * frame presets and adopting nodes into a section. Several tests compare the whole document state
 * before and after undo or redo, which also catches fields that a command changes as a side
 * effect.
 */
import { describe, expect, test } from 'vitest'
import { geometryPath } from '../../../document/testing/graph-fixture'
import { undoLabels } from '../../input/testing/input-fixture'
import { documentState, editorFixture } from '../../testing/editor-fixture'

test('a new shape has the look of its type; undo deselects it and exits it if it was entered', () => {
  const { editor, state } = editorFixture()
  const id = editor.createShape('SECTION', 1, 2, 3, 4)
  expect(editor.getNode(id)).toMatchObject({
    name: 'Section',
    cornerRadius: 5,
    fills: [{ color: { r: 0.37 } }],
    strokes: [{ align: 'INSIDE' }],
  })
  editor.select([id])
  // The section is both selected and entered, so undoing its creation has to clear two references
  // to it.
  editor.enterContainer(id)
  expect(editor.undo.undoLabel).toBe('Create section')
  editor.undoAction()
  expect([editor.getNode(id), state.selectedIds.size, state.enteredContainerId]).toEqual([
    undefined,
    0,
    null,
  ])
})

describe('the pen', () => {
  // Three vertices give two segments; the third side exists only once the path is closed.
  function drawTriangle() {
    const fixture = editorFixture()
    const { editor } = fixture
    editor.setTool('PEN')
    editor.penAddVertex(100, 100)
    editor.penAddVertex(200, 100)
    editor.penAddVertex(200, 200)
    return fixture
  }

  test('a closed path becomes a selected vector, and redo brings back the path', () => {
    const { editor, graph, state } = drawTriangle()
    // Must come before the commit, since penCommit(true) adds the closing segment only if the pen
    // is in its closing state.
    editor.penSetPendingClose(true)
    editor.penCommit(true)
    expect(editor.getSelectedNode()).toMatchObject({
      name: 'Vector',
      x: 100,
      y: 100,
      width: 100,
      height: 100,
      fills: [],
      strokes: [{ weight: 2, align: 'CENTER' }],
      vectorNetwork: {
        vertices: [
          { x: 0, y: 0 },
          { x: 100, y: 0 },
          { x: 100, y: 100 },
        ],
        segments: [{ end: 1 }, { end: 2 }, { start: 2, end: 0 }],
        regions: [{ loops: [[0, 1, 2]] }],
      },
    })
    expect([state.penState, state.activeTool]).toEqual([null, 'SELECT'])
    // The network, name and paints are written after the shape's undo entry is pushed, so this
    // checks that redo restores them as well.
    const drawn = documentState(graph)
    editor.undoAction()
    editor.redoAction()
    expect(documentState(graph)).toEqual(drawn)
  })

  test('a dragged handle mirrors the opposite one, or is kept in line with it', () => {
    const { editor, state } = drawTriangle()
    // This reference stays valid through the test because adding a vertex to an open path changes
    // the same pen object.
    const pen = state.penState!
    editor.penSetDragTangent(10, 0.5)
    // Without options the opposite handle is the negated one, (-10, -0.5), written to the end of
    // the latest segment.
    expect([pen.segments[1]!.tangentEnd, pen.vertices[2]!.handleMirroring]).toEqual([
      { x: -10, y: -0.5 },
      'ANGLE_AND_LENGTH',
    ])
    // (30, 40) already lies on the axis of (-3, -4), so the projection leaves it alone, and the
    // two handles keep different lengths.
    editor.penSetDragTangent(30, 40, {
      oppositeTangent: { x: -3, y: -4 },
      keepOpposite: true,
      constrainToOpposite: true,
    })
    // The new vertex turns the dragged handle into the start tangent of segment 2.
    editor.penAddVertex(0, 0)
    expect([
      pen.segments[1]!.tangentEnd,
      pen.segments[2]!.tangentStart,
      pen.vertices[2]!.handleMirroring,
    ]).toEqual([{ x: -3, y: -4 }, { x: 30, y: 40 }, 'ANGLE'])
  })

  test('undo and redo step through the vertices, and the finished path is one step', () => {
    const { editor, page, state } = editorFixture()
    editor.createShape('RECTANGLE', 0, 0, 10, 10)
    editor.penAddVertex(0, 0)
    editor.penSetDragTangent(10, 20)
    editor.penAddVertex(100, 0)
    editor.penAddVertex(100, 100)
    const { undoAction: undo, redoAction: redo } = editor
    // Starts at three vertices. The fourth undo leaves no pen state, which counts as 0, and the
    // two redos bring back the first two vertices.
    const vertexCounts = [undo, redo, undo, undo, undo, redo, redo].map((step) => {
      step()
      return state.penState?.vertices.length ?? 0
    })
    expect(vertexCounts).toEqual([2, 3, 2, 1, 0, 1, 2])
    editor.penCommit(false)
    // Dragging a handle is no step of its own, yet the tangent survives because undo keeps the pen
    // state it replaces.
    expect(editor.getSelectedNode()?.vectorNetwork?.segments).toMatchObject([
      { start: 0, end: 1, tangentStart: { x: 10, y: 20 } },
    ])
    // Committing discards the temporary vertex steps and leaves one entry for the path.
    expect(undoLabels(editor)).toEqual(['Create rectangle', 'Create vector'])

    editor.penAddVertex(0, 0)
    undo()
    editor.penCancel()
    // Cancelling also drops a vertex step that was undone and waiting for redo. The page still
    // holds the rectangle and the vector.
    expect([editor.undo.canRedo, page.childIds.length]).toEqual([false, 2])

    // More vertices than the undo limit.
    for (let x = 0; x < 201; x++) editor.penAddVertex(x, 0)
    editor.penCommit(false)
    // The 201 vertex steps must not push the earlier entries out of the history.
    expect(undoLabels(editor)).toEqual(['Create rectangle', 'Create vector', 'Create vector'])
  })

  test('a single vertex creates nothing and keeps the tool', () => {
    const { editor, page, state } = editorFixture()
    editor.setTool('PEN')
    editor.penAddVertex(0, 0)
    editor.penCommit(false)
    expect([page.childIds, state.penState, state.activeTool]).toEqual([[], null, 'PEN'])
  })
})

describe('frame presets', () => {
  test('a new frame is centered in the view, and one undo restores the selection', () => {
    const { editor, page, state } = editorFixture()
    // With this zoom and pan the middle of the view is the page point (200, 175).
    Object.assign(state, { zoom: 2, panX: 100, panY: 50 })
    editor.select(['earlier'])
    editor.createFrameFromPreset({ width: 40, height: 30, name: 'Phone' })
    expect(editor.getSelectedNode()).toMatchObject({ name: 'Phone', x: 180, y: 160 })
    editor.undoAction()
    expect([page.childIds, [...state.selectedIds], editor.undo.canUndo]).toEqual([
      [],
      ['earlier'],
      false,
    ])
  })

  test('a preset refits the texts that it stretches, and undo restores them', () => {
    const { editor, graph, add } = editorFixture()
    // Stroke geometry is derived data that a resize drops, so the comparison after undo shows
    // whether it comes back.
    const frame = add('FRAME', { strokeGeometry: [geometryPath(['moveTo', 3, 4])] })
    const [text, line] = (['HEIGHT', 'WIDTH_AND_HEIGHT'] as const).map((textAutoResize) =>
      add(
        'TEXT',
        {
          ...{ text: 'hello', fontFamily: 'Not loaded', fontSize: 10, width: 20, height: 28 },
          ...{ textAutoResize, horizontalConstraint: 'STRETCH', figmaDerivedTextGlyphs: [] },
        },
        frame,
      ),
    )
    const before = documentState(graph)
    editor.resizeFrameToPreset(frame.id, { width: 200, height: 100 })
    // The frame grows by 100, which takes the stretched texts from 20 to 120 wide. Both end up
    // with HEIGHT, since a text that fits its own width couldn't keep the stretched one.
    const fitted = { width: 120, height: 14, textAutoResize: 'HEIGHT' }
    expect([text, line]).toMatchObject([fitted, fitted])
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
    editor.redoAction()
    expect([text, line]).toMatchObject([fitted, fitted])
  })

  test('resizing fixes the size and moves the content; the same size records nothing', () => {
    const { editor, add } = editorFixture()
    const frame = add('FRAME', { layoutAlignSelf: 'STRETCH', layoutGrow: 1 })
    const child = add('TEXT', { horizontalConstraint: 'MAX' }, frame)
    editor.resizeFrameToPreset(frame.id, { width: 300, height: 100 })
    editor.resizeFrameToPreset(frame.id, { width: 300, height: 100 })
    // The id belongs to a text, so the command returns without changing it.
    editor.resizeFrameToPreset(child.id, { width: 1, height: 1 })
    expect([frame, child]).toMatchObject([
      { width: 300, layoutAlignSelf: 'MIN', layoutGrow: 0 },
      { x: 200, width: 100 },
    ])
    expect(editor.undo.undoStack).toHaveLength(1)
  })
})

test('a section adopts what lies wholly inside it, and undo restores the stacking', () => {
  const { editor, graph, add } = editorFixture()
  // The section spans x 10 to 210. A text 100 wide at 110 just fits, while the next one, at 111,
  // sticks out by 1.
  const atEdge = add('TEXT', { x: 110 })
  add('TEXT', { x: 111 })
  const inside = add('TEXT', { x: 20 })
  const section = add('SECTION', { x: 10, width: 200 })
  const before = documentState(graph)
  editor.adoptNodesIntoSection(section.id)
  // The children keep their stacking order, and 110 on the page becomes 100 inside the section.
  expect([section.childIds, atEdge.x]).toEqual([[atEdge.id, inside.id], 100])
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})
