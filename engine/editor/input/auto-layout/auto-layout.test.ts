/*
 * Drives the canvas input with simulated mouse actions and checks how frames with auto layout
 * respond to drags, hovering, padding edits and resizes. Each test builds a small document from
 * nested boxes, acts on it through the fixture, then reads the nodes, the editor state or the undo
 * labels. Mouse points are page coordinates while a child's position is relative to its frame, so
 * in a row at (100, 100) the page point x 250 is 150. Indicators and previews exist during a
 * gesture, so they are read before the button is released.
 */
import { expect, test } from 'vitest'
import { documentState } from '../../testing/editor-fixture'
import { box, createInputFixture, undoLabels, type XY } from '../testing/input-fixture'

/** A row at (100, 100) with a padding of 60 and three 60 × 60 children 40 apart. */
function row(layoutDirection: 'LTR' | 'RTL' = 'LTR') {
  // Child0 comes first in reading order either way, so the right-to-left row lists its positions
  // starting from the right. The row's width is the sum 60 + 60 + 40 + 60 + 40 + 60 + 60 = 380.
  const lefts = layoutDirection === 'LTR' ? [60, 160, 260] : [260, 160, 60]
  return box('row', 100, 100, 380, 180, {
    type: 'FRAME',
    layoutMode: 'HORIZONTAL',
    layoutDirection,
    itemSpacing: 40,
    paddingTop: 60,
    paddingRight: 60,
    paddingBottom: 60,
    paddingLeft: 60,
    children: lefts.map((x, index) => box(`child${index}`, x, 60, 60, 60)),
  })
}

// The index is the number of child centers passed in reading order. Page x 250 is 150 in the row,
// past child0's center at 90 but not child1's at 190, which gives index 1 and a line in the middle
// of the gap, (120 + 160) / 2 = 140, or 240 on the page. Before the first child or after the last,
// the line is half the spacing, 20, away from it.
test.each([
  ['LTR', 110, 0, 140],
  ['LTR', 250, 1, 240],
  ['LTR', 470, 3, 440],
  ['RTL', 470, 0, 440],
  ['RTL', 330, 1, 340],
  ['RTL', 110, 3, 140],
] as const)(
  'over a %s row at x %d the insert indicator has index %d at x %d',
  async (direction, pointerX, index, x) => {
    const { mouse, editor } = await createInputFixture([
      row(direction),
      box('moved', 0, 500, 40, 40),
    ])
    mouse.down([20, 520])
    mouse.move([pointerX, 190])
    expect(editor.state.layoutInsertIndicator).toEqual({
      parentId: 'row',
      index,
      x,
      y: 160,
      length: 60,
      direction: 'VERTICAL',
      rotation: expect.closeTo(0),
    })
    mouse.up()
    expect(editor.state.layoutInsertIndicator).toBeNull()
  },
)

/** Two rows of two children, named a to d. */
const wrapped = ({ widths = [100, 100, 100, 100], ...fields }) =>
  box('wrapped', 100, 100, 200, 200, {
    type: 'FRAME',
    layoutMode: 'HORIZONTAL',
    layoutWrap: 'WRAP',
    children: ['a', 'b', 'c', 'd'].map((id, index) =>
      box(id, index % 2 ? widths[index - 1]! : 0, index < 2 ? 0 : 100, widths[index]!, 100),
    ),
    ...fields,
  })

/**
 * These fields replace the default children: a and b form the right column, which is read first,
 * and c and d the left one.
 */
const rightToLeftColumns = {
  layoutMode: 'VERTICAL',
  layoutDirection: 'RTL',
  children: [
    box('a', 100, 0, 100, 100),
    box('b', 100, 100, 100, 100),
    box('c', 0, 0, 100, 100),
    box('d', 0, 100, 100, 100),
  ],
}

// In the third case c is dropped after b, where the next child in the flow is d. Not counting c, d
// has index 2, which is c's own index, so there is no indicator and the order stays the same.
test.each<[string, object, from: XY, to: XY, order: string]>([
  ['into the second row', {}, [120, 150], [240, 250], 'bcad'],
  ['to the end of the first row', {}, [250, 250], [290, 150], 'abdc'],
  ['nowhere at its own place', { widths: [50, 150, 100, 100] }, [120, 250], [290, 150], 'abcd'],
  ['in a grid', { layoutMode: 'GRID' }, [250, 250], [110, 150], 'dabc'],
  ['in a rotated frame', { rotation: 90 }, [250, 120], [150, 240], 'bcad'],
  ['between right-to-left columns', rightToLeftColumns, [250, 150], [150, 160], 'bcad'],
  ['in a flipped frame', { flipX: true }, [280, 150], [160, 250], 'bcad'],
])('a child is reordered %s', async (_where, fields, from, to, order) => {
  const { mouse, node } = await createInputFixture([wrapped(fields)])
  mouse.drag(from, to)
  expect(node('wrapped').childIds.join('')).toBe(order)
})

test('a layer with an absolute position stays where it is dropped, also beside one in the flow', async () => {
  const { mouse, editor, graph, node } = await createInputFixture([
    row(),
    box('badge', 0, 500, 40, 40, { layoutPositioning: 'ABSOLUTE' }),
    box('loose', 50, 500, 40, 40),
  ])
  const before = documentState(graph)
  mouse.drag([20, 520], [220, 120])
  // The drag moves badge by (200, -400) to the page point (200, 100), which is (100, 0) in the
  // row.
  expect(node('badge')).toMatchObject({ parentId: 'row', x: 100, y: 0 })
  mouse.drag([220, 120], [230, 140])
  expect(node('badge')).toMatchObject({ x: 110, y: 20 })

  editor.select(['badge', 'loose'])
  // The drag starts on loose, and the selected badge moves by the same (40, -330). Inserting into
  // the flow skips badge, so it stays last among the children while loose goes in before child0.
  mouse.drag([70, 520], [110, 190])
  expect(node('badge')).toMatchObject({ x: 150, y: -310 })
  expect(node('row').childIds).toEqual(['loose', 'child0', 'child1', 'child2', 'badge'])
  expect(undoLabels(editor)).toEqual(['Move', 'Move', 'Reorder'])
  for (const _step of [1, 2, 3]) editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

test('a child stays in place while dragged near its row, and follows the pointer farther out', async () => {
  const { mouse, editor, node } = await createInputFixture([row()])
  const stateAt = (point: XY) => {
    mouse.move(point)
    return [node('child0').y, editor.state.layoutInsertIndicator?.index]
  }
  mouse.down([190, 190])
  expect(stateAt([200, 190])).toEqual([60, undefined])
  // The row's bottom edge is at 280 and the band reaches 96 beyond it, so 376 is still inside and
  // 377 is not. Outside, the child moves with the pointer: 60 + 377 - 190 = 247.
  expect(stateAt([330, 376])).toEqual([60, 1])
  expect(stateAt([330, 377])).toEqual([247, undefined])
  // Coming back to within 96 of the edge doesn't return the child to the flow in this drag.
  expect(stateAt([330, 300])).toEqual([170, undefined])
})

test('a press inside an instance in a row drags the instance', async () => {
  const instance = box('instance', 0, 0, 100, 100, {
    type: 'INSTANCE',
    children: [box('part', 0, 0, 100, 100)],
  })
  const { mouse, editor, input } = await createInputFixture([{ ...row(), children: [instance] }])
  editor.enterContainer('instance')
  mouse.down([150, 150])
  // The press lands on part, which fills the instance, yet the instance is what the drag records.
  expect(input.state.getState().drag).toMatchObject({
    originals: new Map([['instance', { x: 0, y: 0 }]]),
  })
})

test('hovering the selected row tells its parts apart', async () => {
  const { mouse, editor } = await createInputFixture([row()])
  editor.select(['row'])
  // Some points match several parts and show which one wins. (210, 170) is inside child0, but 10
  // from the gap, whose margin takes precedence. (150, 145) is where two paddings cross, too deep
  // for either edge band, so the frame itself remains.
  const cases: [XY, object | null][] = [
    [[340, 190], { kind: 'spacing-value', index: 1 }],
    [[210, 170], { kind: 'spacing', index: 0 }],
    [[290, 130], { kind: 'padding-value', side: 'top' }],
    [[465, 150], { kind: 'padding', side: 'right' }],
    [[290, 190], { kind: 'children', index: 1 }],
    [[150, 145], { kind: 'frame' }],
    [[90, 190], null],
  ]
  for (const [point, part] of cases) {
    mouse.move(point)
    expect(editor.state.autoLayoutHover).toEqual(part && { nodeId: 'row', ...part })
  }
})

test('a padding edit previews, is canceled, or is committed by the next press', async () => {
  const { mouse, editor, input, node } = await createInputFixture([row()])
  const open = () => {
    editor.select(['row'])
    const page = { x: 110, y: 150 }
    return input.doubleClick({
      page,
      screen: page,
      client: page,
      button: 0,
      shiftKey: false,
      altKey: false,
    })
  }
  expect(open()).toBe(true)
  input.updateAutoLayoutPaddingEdit(-5)
  expect(node('row').paddingLeft).toBe(0)
  input.cancelAutoLayoutPaddingEdit()
  expect([node('row').paddingLeft, undoLabels(editor)]).toEqual([60, []])

  open()
  input.updateAutoLayoutPaddingEdit(12)
  // A value that isn't finite is ignored, so the press commits the 12 from before it.
  input.updateAutoLayoutPaddingEdit(Number.NaN)
  mouse.click([900, 900])
  expect([node('row').paddingLeft, undoLabels(editor)]).toEqual([12, ['Update padding']])
  expect(input.state.getState().autoLayoutPaddingEdit).toBeNull()
  editor.undoAction()
  expect(node('row').paddingLeft).toBe(60)
})

// Both drops are at 240 in the row. Moving child0 leaves it out of the count, so the place before
// child2 has index 1. With Alt the originals stay, and the copies go in at index 2.
test.each([
  ['Reorder', { altKey: false }, ['child1', 'child0', 'loose', 'child2']],
  ['Duplicate', { altKey: true }, ['child0', 'child1', 'child0 copy', 'loose copy', 'child2']],
])('nodes dropped into a row arrive in order, as one "%s" step', async (label, keys, names) => {
  const { mouse, editor, graph } = await createInputFixture([
    { ...row(), counterAxisAlign: 'STRETCH' },
    box('loose', 0, 500, 40, 40),
  ])
  const before = documentState(graph)
  editor.select(['child0', 'loose'])
  mouse.drag([20, 520], [340, 190], keys)
  // The stretched row makes loose 60 high instead of 40.
  expect(graph.getChildren('row')).toMatchObject(
    names.map((name, index) => ({ name, y: 60, height: 60, ...(index === 1 && { x: 160 }) })),
  )
  expect(undoLabels(editor)).toEqual([label])
  const after = documentState(graph)
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
  editor.redoAction()
  expect(documentState(graph)).toEqual(after)
})

test('a child dragged out of a row lands at the pointer, and the row closes the gap', async () => {
  const { mouse, node, pageId } = await createInputFixture([row()])
  mouse.drag([190, 190], [190, 590])
  expect(node('child0')).toMatchObject({ parentId: pageId, x: 160, y: 560 })
  expect(node('child1').x).toBe(60)
})

test('a resize previews the layout, without edits until the release', async () => {
  const { mouse, editor, node } = await createInputFixture([{ ...row(), primaryAxisAlign: 'MAX' }])
  editor.select(['row'])
  mouse.down([480, 280])
  mouse.move([530, 280])
  // The row is 50 wider and aligns its children to the end, so child0 shifts from 60 to 110.
  expect(node('child0')).toMatchObject({ x: 110, source: { editedFields: [] } })
  mouse.up()
  expect(node('child0').x).toBe(110)
  editor.undoAction()
  expect(node('child0').x).toBe(60)
})
