/*
 * Runs the variable commands through an editor fixture and checks the graph, the history and the
 * render requests they leave behind. Most of the cases concern undo and redo: what a removal
 * brings back, whether records created anew are found, and what is recorded when a command does
 * nothing or fails. Each test builds its own fixture, so no state passes between them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { editorFixture } from '../../testing/editor-fixture'

function variableFixture() {
  const fixture = editorFixture()
  const collection = fixture.graph.createCollection('Theme')
  // The one value, 4, belongs to the default mode, "Mode 1".
  const gap = fixture.graph.createVariable('gap', 'FLOAT', collection.id, 4)
  return { ...fixture, collection, gap, node: fixture.add('FRAME') }
}

test('a new mode starts with the default values, a duplicate with those of its source', () => {
  const { editor, collection, gap, listen } = variableFixture()
  const renders = listen('render:requested')
  const added = editor.addMode(collection.id)!
  editor.updateVariableValue(gap.id, added, 8)
  const copy = editor.duplicateMode(collection.id, added)!
  expect(added).toMatch(/^mode:[0-9a-f]{16}$/)
  expect(collection.modes.map(({ name }) => name)).toEqual(['Mode 1', 'Mode 2', 'Mode 2 copy'])
  // The new mode holds 8, but adding and editing it leaves the default mode active, so the
  // variable still resolves to 4.
  expect(editor.resolveNumberVariable(gap.id)).toBe(4)
  editor.setActiveMode(collection.id, copy)
  expect(editor.resolveNumberVariable(gap.id)).toBe(8)
  // Adding, updating, duplicating and activating request a render each, which makes four.
  // Activating records nothing, which leaves three undo entries.
  expect([renders.length, editor.undo.undoStack.length]).toEqual([4, 3])
})

test('undo of a removal brings back the active mode', () => {
  const { editor, graph, collection } = variableFixture()
  const modeId = editor.addMode(collection.id)!
  editor.setActiveMode(collection.id, modeId)
  editor.removeMode(collection.id, modeId)
  editor.undoAction()
  // Removing the whole collection takes another restore path than removing one mode, and it must
  // keep the active mode too.
  editor.removeCollection(collection.id)
  editor.undoAction()
  expect(graph.getActiveModeId(collection.id)).toBe(modeId)
})

test('undo of a redone removal brings back the mode as it was renamed', () => {
  const { editor, collection } = variableFixture()
  const modeId = editor.addMode(collection.id, 'A')!
  editor.renameMode(collection.id, modeId, 'B')
  editor.removeMode(collection.id, modeId)
  // Undoing everything also undoes the addition, so the redo creates a new mode record. The rename
  // and the removal have to work on that one, not on the first.
  while (editor.undo.canUndo) editor.undoAction()
  while (editor.undo.canRedo) editor.redoAction()
  editor.undoAction()
  expect(collection.modes[1]).toEqual({ modeId, name: 'B' })
})

test('a command that changes nothing records nothing', () => {
  const { editor, collection, gap, node } = variableFixture()
  // This is the collection's only mode, so the removal is refused.
  editor.removeMode(collection.id, collection.defaultModeId)
  editor.removeVariable('missing')
  editor.renameCollection('missing', 'name')
  editor.unbindVariable(node.id, 'width')
  expect(() => editor.bindVariable(node.id, 'visible', gap.id)).toThrow('Cannot bind FLOAT')
  expect(editor.undo.canUndo).toBe(false)
})

test('redo of a binding whose variable is gone is logged and stays in the history', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warn.mockRestore())
  const { editor, graph, gap, node } = variableFixture()
  editor.bindVariable(node.id, 'width', gap.id)
  editor.undoAction()
  // Goes straight to the graph, past the history, so the redo below meets a variable that is gone.
  graph.removeVariable(gap.id)
  editor.redoAction()
  expect(warn).toHaveBeenCalledWith('Redo bindVariable failed:', `Variable "${gap.id}" not found`)
  // The label shows that the entry moved back to the undo side although its action failed.
  expect([node.boundVariables, editor.undo.undoLabel]).toEqual([{}, 'Bind variable'])
})
