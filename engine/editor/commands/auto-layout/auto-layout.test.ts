/*
 * Checks auto layout through the editor: switching modes, editing nested frames with undo, syncing
 * instances and preparing an export. The expected positions and sizes follow from the children's
 * sizes, so a change to the defaults or the grid rules shows up here as different numbers.
 */
import { expect, test } from 'vitest'
import { disableWebFonts } from '../../../fonts/testing/test-fonts'
import { documentState, editorFixture } from '../../testing/editor-fixture'

test('a frame gets the auto layout defaults once, and a hugging one becomes a grid of equal cells', () => {
  const { editor, add } = editorFixture()
  const frame = add('FRAME', { paddingLeft: 9, itemSpacing: 9 })
  const children = [80, 10, 10, 10, 10].map((width) => add('STAR', { width, height: 120 }, frame))
  editor.setLayoutMode(frame.id, 'HORIZONTAL')
  // The widths add up to 80 + 4 × 10 = 120, as the defaults have replaced the padding and spacing
  // of 9.
  expect(frame).toMatchObject({ width: 120, height: 120, paddingLeft: 0 })
  editor.updateNode(frame.id, { itemSpacing: 5 })
  editor.setLayoutMode(frame.id, 'VERTICAL')
  // The spacing of 5 survives the change of direction: 5 × 120 + 4 × 5 = 620.
  expect(frame).toMatchObject({ width: 80, height: 620 })
  editor.setLayoutMode(frame.id, 'GRID')
  // Five children need three columns and two rows. Cells are 100 wide, the minimum, and 120 high,
  // like the children.
  expect(frame).toMatchObject({ width: 300, height: 240 })
  expect(children[4]).toMatchObject({ x: 100, y: 120 })
})

test('an edit reaches the auto layout ancestors, and undo restores what the layout overwrote', () => {
  const { editor, graph, add } = editorFixture()
  const column = add('FRAME')
  const [row, below] = [add('FRAME', {}, column), add('STAR', { width: 30 }, column)]
  const leaf = add('STAR', {}, row)
  editor.setLayoutMode(row.id, 'HORIZONTAL')
  editor.setLayoutMode(column.id, 'VERTICAL')
  const before = documentState(graph)
  editor.updateNodeWithUndo(leaf.id, { height: 10 })
  editor.updateNodeWithUndo(column.id, { counterAxisAlign: 'STRETCH' })
  // The row hugs the leaf, now 10 high, so `below` moves up to 10. Stretching widens it from 30 to
  // 100.
  expect(below).toMatchObject({ y: 10, width: 100 })
  editor.undoAction()
  editor.undoAction()
  expect(documentState(graph)).toEqual(before)
})

test('instances are laid out after a sync', async () => {
  const { graph, page, add } = editorFixture()
  const component = add('COMPONENT', { layoutMode: 'HORIZONTAL' })
  add('STAR', {}, component)
  const instance = graph.createInstance(component.id, page.id)!
  graph.updateNode(component.id, { paddingLeft: 7 })
  // The sync is queued, not immediate; awaiting a resolved promise gives it a chance to run.
  await Promise.resolve()
  expect(graph.getChildren(instance.id)).toMatchObject([{ x: 7 }])
})

test('preparing an export runs the layout', async () => {
  disableWebFonts()
  const { graph, add, addRenderer } = editorFixture()
  const frame = add('FRAME', { layoutMode: 'HORIZONTAL' })
  // Layout replaces this 7 with 0, which is how the test can tell that it ran.
  const child = add('STAR', { x: 7 }, frame)
  const finish = await (await addRenderer()).prepareForExport(graph, null, [frame.id])
  finish()
  expect(child.x).toBe(0)
})
