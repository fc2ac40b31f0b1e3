/*
 * Drives resizing, rotating, moving and drawing with a simulated mouse and checks nodes, undo
 * labels and editor state afterwards; only the first table calls `resizeRect` directly. Points in
 * rotated nodes are written in the node's own axes and converted to page points, so one
 * expectation serves several placements. Snapshots of the whole document show that an undo, or a
 * drag without effect, leaves nothing behind.
 */
import { describe, expect, test } from 'vitest'
import {
  type HandleName,
  localToPage,
  nodeHandlePoints,
} from '../../../document/geometry/node-transform'
import type { Point } from '../../../document/records/point'
import type { EditorTool } from '../../../document/records/state/editor-state'
import { documentState } from '../../testing/editor-fixture'
import { box, createInputFixture, undoLabels, type XY } from '../testing/input-fixture'
import { resizeRect } from './resize-rect'

const xy = ({ x, y }: Point): XY => [x, y]
/**
 * Rotated points carry rounding errors, so they are compared approximately.
 */
const near = ({ x, y }: Point) => ({ x: expect.closeTo(x), y: expect.closeTo(y) })

const PLACEMENTS = [
  { rotation: 0 },
  { rotation: 35 },
  { rotation: 180 },
  { rotation: 20, flipX: true },
  { rotation: 0, flipY: true },
]

/** A selected 120 × 80 node in a rotated frame. */
async function selectedInRotatedFrame(placement: (typeof PLACEMENTS)[number]) {
  const fixture = await createInputFixture([
    box('frame', 0, 0, 400, 400, {
      type: 'FRAME',
      rotation: 15,
      children: [box('a', 100, 100, 120, 80, placement)],
    }),
  ])
  const { editor, graph, node } = fixture
  editor.select(['a'])
  return {
    ...fixture,
    // Both helpers read the node when called: before a drag they give the old points, after it the
    // new ones.
    handles: () => nodeHandlePoints(node('a'), graph),
    local: (x: number, y: number) => localToPage(node('a'), graph, { x, y }),
  }
}

describe('resize', () => {
  // The last column is x, y, width and height. Dragging `w` by 130 leaves a width of 100 − 130 =
  // −30, so the box lies on the other side of its right edge, from 100 to 130. Dragging `n` by −10
  // with the lock makes the height 60 and the width 120, centered on the old box, hence x −10.
  test.each<[HandleName, number, number, boolean, number[]]>([
    ['se', 10.4, 20, false, [0, 0, 110, 70]],
    ['w', 130, 99, false, [100, 0, 30, 50]],
    ['n', 0, 50, false, [0, 50, 100, 1]],
    ['n', 0, -10, true, [-10, -10, 120, 60]],
    ['nw', -100, -10, true, [-100, -50, 200, 100]],
    ['se', 10, 50, true, [0, 0, 200, 100]],
    ['w', 140, 0, true, [100, 15, 40, 20]],
  ])('handle %s by (%d, %d), aspect lock %s', (handle, x, y, lockAspect, expected) => {
    const before = { x: 0, y: 0, width: 100, height: 50, rotation: 0, flipX: false, flipY: false }
    // Relies on the order in which `resizeRect` lists its result's fields.
    expect(Object.values(resizeRect(handle, before, { x, y }, lockAspect))).toEqual(expected)
  })

  test.each(PLACEMENTS)(
    'the handle follows the pointer and its opposite stays: %o',
    async (placement) => {
      const { mouse, editor, handles, local } = await selectedInRotatedFrame(placement)
      // `se` has to be read before the drag, since it is the point that must not move.
      const { nw, se } = handles()
      const target = local(-30, -20)
      mouse.drag(xy(nw), xy(target))
      expect(handles()).toMatchObject({ nw: near(target), se: near(se) })
      expect(undoLabels(editor)).toEqual(['Resize'])
    },
  )

  // The frame's right edge is at 200, and the drag asks for a width of 160. The horizontal frame
  // stops at its limit of 120 and so starts at 80; for the grid the limit isn't applied during the
  // drag, and it starts at 40.
  test.each([
    ['HORIZONTAL', { x: 80, width: 120 }],
    ['GRID', { x: 40, width: 160 }],
  ] as const)(
    "the size limits of a %s frame don't move its opposite edge",
    async (layoutMode, expected) => {
      const { mouse, editor, node } = await createInputFixture([
        box('frame', 100, 0, 100, 50, { type: 'FRAME', layoutMode, maxWidth: 120 }),
      ])
      editor.select(['frame'])
      mouse.drag([100, 25], [40, 25])
      expect(node('frame')).toMatchObject(expected)
    },
  )

  test("a container's children and its own outline follow a resize, and undo restores them", async () => {
    const vectorNetwork = { vertices: [{ x: 100, y: 100 }], segments: [], regions: [] }
    const { mouse, editor, graph, node } = await createInputFixture([
      box('group', 0, 0, 100, 100, {
        type: 'GROUP',
        vectorNetwork,
        children: [box('child', 50, 50, 50, 50, { vectorNetwork })],
      }),
    ])
    const before = documentState(graph)
    editor.select(['group'])
    mouse.down([100, 100])
    // Going out and back within one press has to restore the outlines as well as the boxes, and
    // must record no undo entry.
    mouse.move([200, 200])
    mouse.move([100, 100])
    expect(documentState(graph)).toEqual(before)
    mouse.up()
    expect(undoLabels(editor)).toEqual([])

    // The group doubles in width only, so the child's x and width go from 50 to 100 while its
    // height stays 50.
    mouse.drag([100, 100], [200, 100])
    expect(node('child')).toMatchObject({ x: 100, width: 100, height: 50 })
    expect(node('group').vectorNetwork?.vertices).toEqual([{ x: 200, y: 100 }])
    editor.undoAction()
    expect(documentState(graph)).toEqual(before)
  })
})

test('a small node moves by its middle and resizes by its edges', async () => {
  const { mouse, editor, node, setZoom } = await createInputFixture([
    box('a', 100, 100, 200, 40),
    box('line', 100, 300, 100, 0, { type: 'LINE' }),
  ])
  editor.select(['line'])
  // The press is 2 units short of the line's end at 200. The travel of 20 counts, not the
  // pointer's position, so the width is 120 and not 118.
  mouse.drag([198, 300], [218, 300])
  expect(node('line')).toMatchObject({ x: 100, width: 120 })
  // The next drag would snap to it.
  editor.deleteSelected()
  // The node now measures only 50 × 10 screen pixels, yet its middle must still move it.
  setZoom(0.25)
  editor.select(['a'])
  mouse.drag([200, 120], [240, 120])
  expect(node('a')).toMatchObject({ x: 140, width: 200, height: 40 })
  // After the move the right edge is at 340, so this press hits it and widens the node by 40.
  mouse.drag([340, 120], [380, 120])
  expect(node('a')).toMatchObject({ x: 140, width: 240, height: 40 })
  // The handle of the right edge is in reach, too.
  mouse.drag([382, 142], [402, 242])
  expect(node('a')).toMatchObject({ width: 260, height: 140 })
})

test('the outline around several nodes neither resizes one of them nor ends the selection', async () => {
  const { mouse, editor, graph, selection } = await createInputFixture([
    box('background', 0, 0, 400, 400),
    box('a', 100, 100, 50, 50),
    box('b', 200, 200, 50, 50),
    box('c', 150, 230, 40, 40),
  ])
  editor.state.protectedNodeIds = new Set(['background'])
  editor.select(['a', 'b'])
  const before = documentState(graph)
  // This point is the middle of the top edge of the joint outline, and the next press is on its
  // lower left corner. Neither lies on one of the selected nodes.
  mouse.drag([175, 100], [175, 60])
  mouse.drag([100, 250], [60, 290])
  expect(documentState(graph)).toEqual(before)
  expect(selection()).toEqual(['a', 'b'])
  // The corner of `b` is also a corner of the joint outline. With two nodes selected, it moves
  // them instead of resizing.
  mouse.drag([250, 250], [280, 250])
  expect(undoLabels(editor)).toEqual(['Move'])
  // The click is inside `c` and on the joint outline's lower edge, and the node wins.
  mouse.click([170, 250])
  expect(selection()).toEqual(['c'])
})

describe('rotation', () => {
  test('the knob is below or inside a node where the canvas ends above it', async () => {
    const { mouse, editor, node } = await createInputFixture([box('a', 100, 10, 100, 100)])
    Object.assign(editor.renderer!, { viewportWidth: 400, viewportHeight: 300 })
    editor.select(['a'])
    // The node's top is at 10, too near the canvas edge for a knob 24 above it, so the knob is 24
    // below the bottom at 110. From below the center at (150, 60) to its left is a quarter turn.
    mouse.drag([150, 134], [76, 60])
    expect(node('a').rotation).toBeCloseTo(90)
    editor.undoAction()
    // A knob at 134 no longer fits either, so it moves inside the node, 24 below the top edge.
    Object.assign(editor.renderer!, { viewportHeight: 120 })
    mouse.drag([150, 34], [176, 60])
    expect(node('a').rotation).toBeCloseTo(90)
  })

  test.each(PLACEMENTS)('the knob follows the pointer: %o', async (placement) => {
    const { mouse, editor, local } = await selectedInRotatedFrame(placement)
    // The target is 64 to the right of the center (60, 40), as far as the knob is above it. Only
    // at an equal distance can the knob land exactly on the pointer.
    const target = local(124, 40)
    mouse.drag(xy(local(60, -24)), xy(target))
    expect(local(60, -24)).toEqual(near(target))
    expect([undoLabels(editor), editor.state.rotationPreview]).toEqual([['Rotate'], null])
  })

  test.each([0.25, 4])(
    'a corner zone lies 6 to 16 screen pixels outside at zoom %d',
    async (zoom) => {
      const { mouse, input, editor, local, setZoom } = await selectedInRotatedFrame({
        rotation: 180,
      })
      setZoom(zoom)
      const dragAt = (distance: number) => {
        editor.select(['a'])
        // Goes out diagonally from the corner, so each axis gets the distance divided by √2, and
        // the zoom turns screen pixels into page units. A distance of −10 gives a point inside the
        // node, where a press moves it.
        const offset = -distance / Math.SQRT2 / zoom
        mouse.down(xy(local(offset, offset)))
        return input.state.getState().drag?.type
      }
      expect([-10, 5, 7, 15, 17].map(dragAt)).toEqual([
        'move',
        'resize',
        'rotate',
        'rotate',
        'marquee',
      ])
    },
  )

  test('Shift snaps to 15 degrees within [−180, 180)', async () => {
    const { mouse, editor, local } = await selectedInRotatedFrame({ rotation: 160 })
    mouse.down(xy(local(60, -24)))
    // The pointer sweeps 45 degrees around the center, and 160 + 45 = 205 snaps to 210, which is
    // −150 in the signed range.
    mouse.move(xy(local(124, -24)), { shiftKey: true })
    expect(editor.state.rotationPreview?.angle).toBe(-150)
  })
})

// The frame adds its own 15 degrees. Unflipped, the right edge points to 15 + 15 = 30; flipped, it
// points to 180 − 15 + 15 = 180.
test.each([
  { rotation: 15, flipX: false, resize: 30, rotate: 30 },
  { rotation: 15, flipX: true, resize: 180, rotate: 90 },
])('cursors point the way the handles do: %o', async ({ resize, rotate, ...placement }) => {
  const { mouse, input, local } = await selectedInRotatedFrame(placement)
  const cursorAt = (x: number, y: number) => {
    mouse.move(xy(local(x, y)))
    // Without an override the string is empty, which is what the last check expects over the
    // node's middle.
    return decodeURIComponent(input.state.getState().cursorOverride ?? '')
  }
  expect(cursorAt(120, 40)).toContain(`rotate(${resize} 512 512)`)
  expect(cursorAt(-8, -8)).toContain(`rotate(${rotate} 1002 2110)`)
  expect(cursorAt(60, 40)).toBe('')
})

test.each<[string, to: XY, end: XY]>([
  ['up to the right', [200, 40], [150, 160]],
  ['past its other end', [200, 140], [60, 130]],
  ['past its other end, on the other side', [40, 160], [150, 130]],
  ['from a horizontal line', [200, 100], [230, 140]],
  ['to a horizontal line', [200, 140], [220, 100]],
  ['from a vertical line', [100, 40], [60, 30]],
])('the ends of a line are where the pointer put them: %s', async (_case, to, end) => {
  const { mouse, editor, graph, node } = await createInputFixture([])
  // Sorted by x and then y, because a drag past the other end can swap which handle is `nw`.
  const ends = () => {
    const { nw, se } = nodeHandlePoints(node(editor.getSelectedNode()!.id), graph)
    return [xy(nw), xy(se)].sort(([ax, ay], [bx, by]) => ax - bx || ay - by)
  }
  const expected = (...points: XY[]) => points.sort(([ax, ay], [bx, by]) => ax - bx || ay - by)
  editor.setTool('LINE')
  mouse.drag([100, 100], to)
  expect(ends()).toEqual(expected([100, 100], to))
  mouse.drag(to, end)
  expect(ends()).toEqual(expected([100, 100], end))
  mouse.drag([100, 100], [130, 180])
  expect(ends()).toEqual(expected([130, 180], end))
  // Two undos take back both handle drags and leave the line as it was drawn.
  editor.undoAction()
  editor.undoAction()
  expect(ends()).toEqual(expected([100, 100], to))
})

test('Shift keeps the other end of a line too, where the pointer is level with it', async () => {
  const { mouse, editor, graph, node } = await createInputFixture([
    box('line', 100, 100, 50, 100, { type: 'LINE' }),
  ])
  editor.select(['line'])
  // The drag leaves a width of 50 − 150 = −100 and a height of 0. The lock then derives a height
  // of 200 from the width, and the end at (150, 200) must still stay put.
  mouse.drag([100, 100], [250, 200], { shiftKey: true })
  const { nw, se } = nodeHandlePoints(node('line'), graph)
  expect([xy(nw), xy(se)]).toContainEqual([150, 200])
})

test('a text on one line wraps at the width that its handle gave it, until an undo', async () => {
  const { mouse, editor, graph, node } = await createInputFixture([
    box('text', 0, 0, 300, 20, { type: 'TEXT', textAutoResize: 'WIDTH_AND_HEIGHT' }),
  ])
  editor.updateNode('text', { text: 'some words on one line' })
  const before = documentState(graph)
  // Read after the text was set, so the expectations follow the measured size, not the 300 × 20 of
  // the fixture.
  const { width, height } = node('text')
  editor.select(['text'])
  // Pulling the bottom edge changes nothing lasting, as the height follows the lines. No undo
  // entry may remain.
  mouse.drag([width / 2, height], [width / 2, height + 50])
  expect([node('text').height, undoLabels(editor)]).toEqual([height, []])
  mouse.down([width, height / 2])
  mouse.move([width / 2, height / 2])
  expect(node('text').textAutoResize).toBe('HEIGHT')
  mouse.up()
  const wrapped = { width: Math.round(width / 2), textAutoResize: 'HEIGHT' }
  expect(node('text')).toMatchObject(wrapped)
  // More than one and a half times the old height shows that there is a second line.
  expect(node('text').height).toBeGreaterThan(1.5 * height)
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
  editor.redoAction()
  expect(node('text')).toMatchObject(wrapped)
})

test('a text in a resized group wraps already during the drag', async () => {
  const { mouse, editor, node } = await createInputFixture([
    box('group', 0, 0, 200, 100, {
      type: 'GROUP',
      children: [
        box('text', 0, 0, 150, 20, {
          type: 'TEXT',
          text: 'some words on one line',
          textAutoResize: 'WIDTH_AND_HEIGHT',
        }),
      ],
    }),
  ])
  editor.select(['group'])
  const autoResizeAt = (x: number) => {
    mouse.move([x, 50])
    return node('text').textAutoResize
  }
  mouse.down([200, 50])
  // At 100 the group is half as wide and the text shrinks from 150 to 75, so it wraps. Back at 200
  // it must return to its original mode, so each move has to start from the geometry at the press.
  expect([100, 200, 100].map(autoResizeAt)).toEqual(['HEIGHT', 'WIDTH_AND_HEIGHT', 'HEIGHT'])
  mouse.up()
  expect(node('text')).toMatchObject({ width: 75, textAutoResize: 'HEIGHT' })
})

test('content follows the size that auto layout gives a resized group, and an unchanged size records no undo entry', async () => {
  const content = [box('half', 100, 0, 100, 50)]
  const { mouse, editor, node } = await createInputFixture([
    box('row', 0, 0, 200, 50, {
      type: 'FRAME',
      layoutMode: 'HORIZONTAL',
      children: [box('group', 0, 0, 200, 50, { type: 'GROUP', layoutGrow: 1, children: content })],
    }),
  ])
  editor.select(['group'])
  // The group grows to fill the row, so the layout sets its width back to 200 and the content has
  // to keep its size.
  mouse.drag([200, 25], [100, 25])
  expect([node('half').width, undoLabels(editor)]).toEqual([100, []])
  // The height does change here, from 50 to 30, while the width is again set back to 200.
  mouse.drag([200, 50], [100, 30])
  expect(node('half')).toMatchObject({ x: 100, width: 100, height: 30 })
})

// Rotating a path leaves rounding errors in its box.
test.each([0, 1e-7])(
  'a path %d high is resized along itself, and moved by its middle',
  async (height) => {
    const point = (x: number) => ({ x, y: 0 })
    const { mouse, editor, node } = await createInputFixture([
      box('path', 100, 100, 100, height, {
        type: 'VECTOR',
        vectorNetwork: { vertices: [point(0), point(100)], segments: [], regions: [] },
      }),
    ])
    editor.select(['path'])
    // The pointer also goes down by 30, but a height of about zero can't be scaled, so only the
    // width grows.
    mouse.drag([200, 100], [250, 130])
    expect(node('path')).toMatchObject({
      width: 150,
      height: 0,
      vectorNetwork: { vertices: [point(0), point(150)] },
    })
    // The path now runs from 100 to 250, which puts its middle at 175.
    mouse.drag([175, 100], [175, 120])
    expect(node('path')).toMatchObject({ y: 120, width: 150, height: 0 })
  },
)

// A drag up or to the left still gives a positive size, and Shift makes a square of the longer
// side: 30 by −80 gives 80 × 80 starting at y 20. The drag to (101, 101) is too short and counts
// as a click, which gives the default size.
test.each([
  { tool: 'ELLIPSE', to: [40, 80], node: { x: 40, y: 80, width: 60, height: 20 } },
  { tool: 'FRAME', to: [130, 20], shiftKey: true, node: { x: 100, y: 20, width: 80, height: 80 } },
  { tool: 'RECTANGLE', to: [200, 100], node: { width: 100, height: 1 } },
  { tool: 'ELLIPSE', to: [100, 150], shiftKey: true, node: { width: 50, height: 50 } },
  { tool: 'LINE', to: [200, 100], node: { width: 100, height: 0 } },
  { tool: 'TEXT', to: [200, 100], node: { width: 100, height: 1 } },
  { tool: 'TEXT', to: [100, 200], node: { width: 200, textAutoResize: 'WIDTH_AND_HEIGHT' } },
  { tool: 'RECTANGLE', to: [101, 101], node: { x: 100, y: 100, width: 100, height: 100 } },
  {
    tool: 'TEXT',
    to: [100, 100],
    node: { text: '', width: 200, height: 24, textAutoResize: 'WIDTH_AND_HEIGHT' },
  },
  { tool: 'TEXT', to: [180, 150], node: { width: 80, height: 50, textAutoResize: 'NONE' } },
] as const)('drawing with $tool to $to is one undo step', async ({ tool, to, node, ...keys }) => {
  const { mouse, editor, graph, pageId } = await createInputFixture([])
  editor.setTool(tool)
  mouse.drag([100, 100], to, keys)
  const drawn = editor.getSelectedNode()
  expect(drawn).toMatchObject({ type: tool, ...node })
  expect(editor.state).toMatchObject({
    activeTool: 'SELECT',
    editingTextId: tool === 'TEXT' ? drawn?.id : null,
  })
  // The new text is still being edited here; the ways to end that are tested separately below.
  if (tool === 'TEXT') return
  editor.undoAction()
  expect(graph.getChildren(pageId)).toEqual([])
  editor.redoAction()
  expect(graph.getChildren(pageId)).toMatchObject([node])
})

test.each([0.32, 1, 4])(
  'a drag of 3 screen pixels draws, a shorter one clicks: zoom %d',
  async (zoom) => {
    const { mouse, editor, setZoom } = await createInputFixture([])
    setZoom(zoom)
    const widthAfterDrag = (tool: EditorTool, pixels: number) => {
      editor.setTool(tool)
      // The pixels count on each axis, so 2 means a travel of about 2.8, just under the threshold
      // of 3.
      mouse.drag([100, 100], [100 + pixels / zoom, 100 + pixels / zoom])
      return editor.getSelectedNode()?.width
    }
    expect(widthAfterDrag('RECTANGLE', 2)).toBe(100)
    expect(widthAfterDrag('TEXT', 2)).toBe(200)
    // At zoom 0.32 three pixels are 9.375 units. At zoom 4 they are 0.75, which is raised to the
    // minimum of 1.
    expect(widthAfterDrag('RECTANGLE', 3)).toBeCloseTo(Math.max(1, 3 / zoom))
  },
)

test('a new text stays only if something was typed', async () => {
  const { mouse, editor, graph, pageId } = await createInputFixture([box('a', 0, 0, 50, 50)])
  // `attachTextEditInput` adds this listener for a real canvas.
  editor.onEditorEvent('history:will-change', editor.commitTextEdit)
  // Puts one entry on the undo stack. If ending a text edit undid too much, `a` would be back at x
  // 0 and the label gone.
  mouse.drag([25, 25], [45, 25])
  const addText = () => {
    editor.setTool('TEXT')
    mouse.click([200, 200])
    return editor.getSelectedNode()!
  }
  // Four ways to leave an empty text: commit, undo, delete and a click elsewhere. After each one
  // neither the text nor an undo entry of its own may remain.
  const endings = [
    editor.commitTextEdit,
    editor.undoAction,
    editor.deleteSelected,
    () => mouse.click([25, 25]),
  ]
  for (const end of endings) {
    addText()
    end()
    expect(graph.getChildren(pageId)).toMatchObject([{ id: 'a', x: 20 }])
    expect(undoLabels(editor)).toEqual(['Move'])
  }

  // A change of style doesn't count as typing, so this text has to disappear as well.
  const styled = addText()
  editor.updateNodeWithUndo(styled.id, { fontSize: 40 })
  editor.commitTextEdit()
  expect(graph.getNode(styled.id)).toBeUndefined()

  const typed = addText()
  editor.textEditor!.insert('字', typed)
  editor.commitTextEdit()
  expect(graph.getNode(typed.id)?.text).toBe('字')
})
