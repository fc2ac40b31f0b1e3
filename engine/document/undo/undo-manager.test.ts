/*
 * Exercises the undo history with entries that only log their calls: `+label` for forward and
 * `-label` for inverse. The order of the log shows which closures ran, while labels and stack
 * sizes show what was kept. Entries passed to `push` log no `+` at first, because that edit counts
 * as already made; `execute` does log one.
 */
import { expect, test } from 'vitest'
import { type UndoEntry, UndoManager } from './undo-manager'

function setup(limit?: number) {
  const calls: string[] = []
  const entry = (label: string, coalesceKey?: string): UndoEntry => ({
    label,
    coalesceKey,
    forward: () => calls.push(`+${label}`),
    inverse: () => calls.push(`-${label}`),
  })
  return { undo: new UndoManager({ limit }), calls, entry }
}

// `undefined` selects the default of 200, so only entry 0 is dropped. Zero and NaN mean no limit.
test.each([
  [undefined, 200],
  [3, 3],
  [0, 201],
  [NaN, 201],
])('a limit of %s keeps the newest %i of 201 entries', (limit, kept) => {
  const { undo, entry } = setup(limit)
  for (let index = 0; index < 201; index++) undo.push(entry(String(index)))
  expect([undo.undoStack.length, undo.undoLabel]).toEqual([kept, '200'])
})

test('entries with one key merge into the first inverse and the last forward', () => {
  const { undo, calls, entry } = setup()
  for (const pushed of [entry('a', ''), entry('b', ''), entry('c', 'key'), entry('d', 'key')])
    undo.push(pushed)
  // The merged entry has to span both edits, so it goes back to the state before `c` and forward
  // to the state after `d`.
  expect([undo.undo(), undo.redo(), undo.redo()]).toEqual(['d', 'd', null])
  expect([calls, undo.undoStack.length]).toEqual([['-c', '+d'], 3])
})

test('nested batches make one entry, and only a batch with entries clears the redo stack', () => {
  const { undo, calls, entry } = setup()
  undo.push(entry('old'))
  undo.undo()
  undo.runBatch('empty', () => {})
  undo.runBatch('outer', () => {
    undo.push(entry('1'))
    undo.runBatch('inner', () => undo.push(entry('2')))
    // The inner batch has been committed by now, but only into the outer one. The redo stack is
    // cleared when the outermost batch reaches the undo stack.
    expect(undo.canRedo).toBe(true)
  })
  expect([undo.canRedo, undo.undo(), undo.canUndo, undo.redo()]).toEqual([
    false,
    'outer',
    false,
    'outer',
  ])
  // The inner batch is a single entry of the outer one, and each level reverses its own entries,
  // so 2 is undone before 1.
  expect(calls).toEqual(['-old', '-2', '-1', '+1', '+2'])
})

test('a batch that throws is rolled back, together with the batches around it', () => {
  const { undo, calls, entry } = setup()
  const failingEdit = () => {
    undo.execute(entry('2'))
    throw new Error('failed')
  }
  const outerEdit = () => {
    undo.execute(entry('1'))
    undo.runBatch('inner', failingEdit)
  }
  // The inner batch undoes 2 and rethrows, which makes the outer batch undo 1.
  expect(() => undo.runBatch('outer', outerEdit)).toThrow('failed')
  expect([calls, undo.canUndo, undo.isBatching]).toEqual([['+1', '+2', '-2', '-1'], false, false])
})

test('a deferred entry can be undone at once and stays out of a later batch', () => {
  const { undo, calls, entry } = setup()
  undo.defer(entry('deferred'))
  expect(undo.canUndo).toBe(true)
  // Opening a batch first moves the deferred entry to the undo stack, so the rollback below undoes
  // only 1.
  undo.beginBatch('drag')
  undo.push(entry('1'))
  undo.rollbackBatch()
  expect([calls, undo.undoLabel]).toEqual([['-1'], 'deferred'])
})
