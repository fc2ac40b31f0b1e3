/*
 * Checks text editing from key strokes, input events and compositions through to the node's text,
 * style runs and undo labels. A fixture starts an edit with the caret at the end, feeds keys
 * straight to the key handlers and hands typed text to a composition through a plain object with a
 * `value`. The tests then cover deletion by reach and direction, styles carried on by typing, undo
 * around style changes, input methods and the caret blink.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { StyleRun } from '../../../document/records/text-style'
import { box, createInputFixture, undoLabels } from '../testing/input-fixture'
import { createCaretBlink } from './caret-blink'
import { createComposition } from './composition'
import { getEditedText } from './edited-text'
import { handleCaretKey, handleShortcutKey } from './text-keys'

afterEach(() => {
  // Fake timers outlast the test that turns them on, so they are switched back after each one.
  vi.useRealTimers()
})

const bold = (start: number, length: number): StyleRun => ({
  start,
  length,
  style: { fontWeight: 700 },
})

/** A text being edited, with the caret at its end. */
async function editText(text: string, styleRuns: StyleRun[] = []) {
  const { editor, node } = await createInputFixture([
    box('text', 0, 0, 400, 100, { type: 'TEXT', text, styleRuns }),
  ])
  editor.startTextEditing('text')
  const textArea = { value: '' }
  const composition = createComposition(editor, textArea, () => {})

  /** Takes keys like "Shift+ArrowLeft" and returns whether the last one was handled. */
  function press(...keys: string[]): boolean | undefined {
    // Keys run in order and `at(-1)` keeps the last result, so in `press('Home', 'KeyB')` only
    // `KeyB` decides the return value.
    return keys
      .map((key) => {
        // The last part is the key code and the parts before it are modifiers: "Shift+Ctrl+Home"
        // gives the code `Home` with `shiftKey` and `ctrlKey` set.
        const parts = key.split('+')
        const [shiftKey, altKey, ctrlKey] = [
          parts.includes('Shift'),
          parts.includes('Alt'),
          parts.includes('Ctrl'),
        ]
        const stroke = {
          code: parts.at(-1)!,
          shiftKey,
          altKey,
          ctrlKey,
          metaKey: parts.includes('Cmd'),
        }
        const edited = getEditedText(editor)!
        return handleCaretKey(edited, stroke) || handleShortcutKey(edited, stroke)
      })
      .at(-1)
  }

  function input(value: string, inputType = 'insertText'): void {
    // The value is set before the event is reported, as in a browser, where the text area already
    // holds the new text when `input` fires.
    textArea.value = value
    composition.onInput({ inputType })
  }

  return { editor, node: node('text'), composition, press, input }
}

type Fixture = Awaited<ReturnType<typeof editText>>

// Without a selection, a modifier first extends one by a word or to the line's edge, and that is
// deleted. An existing selection is deleted as it stands: after Shift+ArrowLeft, Ctrl+Backspace
// removes just the `r`. In the case with Enter, Home and Shift+Alt+ArrowRight select `three`,
// which the line feed then replaces.
test.each([
  [['Backspace'], 'one two\nthree fou'],
  [['Alt+Backspace'], 'one two\nthree '],
  [['Cmd+Backspace'], 'one two\n'],
  [['Ctrl+Backspace'], 'one two\nthree '],
  [['Shift+ArrowLeft', 'Ctrl+Backspace'], 'one two\nthree fou'],
  [['Ctrl+Home', 'Ctrl+ArrowRight', 'Ctrl+Delete'], 'one\nthree four'],
  [['Shift+Ctrl+Home', 'Backspace'], ''],
  [['ArrowUp', 'Home', 'Delete'], 'ne two\nthree four'],
  [['Cmd+ArrowLeft', 'Alt+Delete'], 'one two\n four'],
  [['Alt+ArrowLeft', 'ArrowLeft', 'Cmd+Delete'], 'one two\nthree'],
  [['Home', 'Shift+Alt+ArrowRight', 'Enter'], 'one two\n\n four'],
  [['Ctrl+KeyA', 'Delete'], ''],
])('%j gives %j', async (keys, expected) => {
  const { node, press } = await editText('one two\nthree four')
  press(...keys)
  expect(node.text).toBe(expected)
})

// Backspace deletes towards the start of the text, which lies to the right here, so a word
// deletion has to use the rightward move. In the last case Ctrl+ArrowRight goes from the end to
// the start of the second word, and Backspace removes the space before it.
test.each([
  [['Ctrl+Backspace'], 'שלום '],
  [['Cmd+Backspace'], ''],
  [['Ctrl+ArrowRight', 'Backspace'], 'שלוםעולם'],
])('in right-to-left text %j gives %j', async (keys, expected) => {
  const { node, press } = await editText('שלום עולם')
  press(...keys)
  expect(node.text).toBe(expected)
})

test('printable keys and the clipboard keys are left to the text area', async () => {
  const { press } = await editText('a')
  // `filter` keeps the keys that a handler accepted, so the empty list means that none was. Ctrl
  // with Alt is how AltGr arrives, hence it must not select all.
  expect(
    ['KeyB', 'Ctrl+KeyC', 'Ctrl+KeyX', 'Cmd+KeyV', 'Ctrl+KeyZ', 'Ctrl+Alt+KeyA'].filter((key) =>
      press(key),
    ),
  ).toEqual([])
})

test('every kind of line break in inserted text is a line feed', async () => {
  const { node, input } = await editText('')
  // The pair `\r\n` has to become one line feed, not two.
  input('a\vb\r\nc\u2028d')
  expect(node.text).toBe('a\nb\nc\nd')
})

test('style runs follow typing and lose a whole emoji; the edit is one undo step', async () => {
  // The emoji takes 8 UTF-16 units, so the run of 9 covers it and the `b`. The typed `c` stays
  // outside the run, two steps left put the caret after the emoji, and one Backspace removes all 8
  // units, which leaves a run of 1.
  const { editor, node, press, input } = await editText('a👩‍👩‍👧b', [bold(1, 9)])
  input('c')
  press('ArrowLeft', 'ArrowLeft', 'Backspace')
  expect(node).toMatchObject({ text: 'abc', styleRuns: [bold(1, 1)] })
  editor.commitTextEdit()
  expect(undoLabels(editor)).toEqual(['Edit text'])
})

// The selected `summer` spans characters 4 to 9. Text typed over it stays bold, even after its
// last character is deleted again, as in `W`, Backspace, `Sn`. The style is dropped once the caret
// moves, a deletion goes past the replacement into the space before it, or the word is deleted
// rather than typed over.
test.each([
  [['W', 'in', 'Backspace', 'n'], 'Big Win sale', [bold(4, 3)]],
  [['W', 'Backspace', 'Sn'], 'Big Sn sale', [bold(4, 2)]],
  [['W', 'ArrowLeft', 'x'], 'Big xW sale', [bold(5, 1)]],
  [['W', 'Backspace', 'Backspace', 'x'], 'Bigx sale', []],
  [['Delete', 'x'], 'Big x sale', []],
  [['ArrowRight', 'x'], 'Big summerx sale', [bold(4, 6)]],
])('typing %j over a bold word gives %j', async (keys, text, styleRuns) => {
  const { editor, node, press, input } = await editText('Big summer sale', [bold(4, 6)])
  editor.textEditor!.selectWord(5)
  // `press` returns false for names such as `W` or `in`, which are then typed as text.
  for (const key of keys) if (!press(key)) input(key)
  expect(node).toMatchObject({ text, styleRuns })
})

test('style shortcuts apply to the selection, else to the node', async () => {
  const { editor, node, press } = await editText('abcd', [bold(0, 1)])
  // The first two shortcuts find no selection and set fields of the node. Bold comes after Ctrl+A,
  // so it changes the runs: a partly bold selection becomes bold throughout, and a second press
  // clears it.
  press('Ctrl+KeyI', 'Ctrl+KeyU', 'Ctrl+KeyA', 'Ctrl+KeyB')
  expect(node).toMatchObject({ italic: true, textDecoration: 'UNDERLINE', styleRuns: [bold(0, 4)] })
  press('Ctrl+KeyB')
  expect(node).toMatchObject({ fontWeight: 400, styleRuns: [] })
  editor.commitTextEdit()
  expect(undoLabels(editor)).toEqual([
    'Toggle italic',
    'Toggle underline',
    'Toggle bold',
    'Toggle bold',
  ])
})

test.each([
  ['a shortcut', ({ press }: Fixture) => press('Ctrl+KeyB'), ['Toggle bold']],
  [
    "a host's coalesced batches",
    ({ editor }: Fixture) => {
      // Both batches share the key `picker`, so they are expected to merge into one undo step.
      for (const length of [1, 2]) {
        const restyle = () => editor.updateNodeWithUndo('text', { styleRuns: [bold(0, length)] })
        editor.undo.runBatch('Restyle', restyle, 'picker')
      }
    },
    ['Restyle'],
  ],
])('undo and redo retrace typing around a style change by %s', async (_, restyle, labels) => {
  const fixture = await editText('abcd', [bold(2, 2)])
  const { editor, node, press, input } = fixture
  const content = () => ({ text: node.text, styleRuns: node.styleRuns })
  const states = [content()]
  // `xy` goes in at the start and moves the bold run from 2 to 4. It is then selected, restyled
  // and replaced by `z`, which makes four states with three steps between them.
  press('Home')
  input('xy')
  states.push(content())
  press('Shift+Home')
  restyle(fixture)
  states.push(content())
  input('z')
  editor.commitTextEdit()
  states.push(content())

  // Undo starts from the last state, so the loop leaves that one out and goes backwards. The redo
  // loop leaves out the first for the same reason.
  for (const state of states.slice(0, -1).reverse()) {
    editor.undoAction()
    expect(content()).toEqual(state)
  }
  for (const state of states.slice(1)) {
    editor.redoAction()
    expect(content()).toEqual(state)
  }
  // Typing before the style change is a step of its own, although the test commits only at the
  // end.
  expect(undoLabels(editor)).toEqual(['Edit text', ...labels, 'Edit text'])
})

describe('input method', () => {
  async function composeOverSelection() {
    const fixture = await editText('abcd', [bold(3, 1)])
    // The caret ends at 1 with the anchor at 3, so `bc` is selected. Replacing it with the five
    // letters of `nihao` moves the bold `d` from 3 to 6.
    fixture.press('ArrowLeft', 'Shift+ArrowLeft', 'Shift+ArrowLeft')
    fixture.composition.onCompositionStart()
    fixture.composition.onCompositionUpdate('nihao')
    fixture.input('nihao')
    expect(fixture.node).toMatchObject({ text: 'anihaod', styleRuns: [bold(6, 1)] })
    return fixture
  }

  test('commits once when the last input event precedes compositionend', async () => {
    const { node, composition, input } = await composeOverSelection()
    // This input already puts the final text in the node, so `compositionend` with the same text
    // must not insert it again.
    input('你好')
    composition.onCompositionEnd('你好')
    expect(node).toMatchObject({ text: 'a你好d', styleRuns: [bold(3, 1)] })
  })

  test('continues the style of a replaced word over several compositions', async () => {
    const { editor, node, composition, input } = await editText('a 夏天 b', [bold(2, 2)])
    editor.textEditor!.selectWord(2)
    for (const text of ['冬', '季']) {
      composition.onCompositionStart()
      for (const composed of ['d', 'dong', text]) input(composed)
      composition.onCompositionEnd(text)
    }
    // This composition is canceled and leaves no text, yet the `!` typed after it still continues
    // the bold word, for a run of 3.
    composition.onCompositionStart()
    input('x')
    input('')
    composition.onCompositionEnd('')
    input('!')
    expect(node).toMatchObject({ text: 'a 冬季! b', styleRuns: [bold(2, 3)] })
  })

  test('keeps a style that is applied to other characters meanwhile', async () => {
    const { editor, node, input } = await composeOverSelection()
    // The new run on `a` arrives in mid-composition. The next input must keep it while it moves
    // the run on `d` from 6 back to 3.
    editor.updateNodeWithUndo('text', { styleRuns: [bold(0, 1), ...node.styleRuns] })
    input('你好')
    expect(node).toMatchObject({ text: 'a你好d', styleRuns: [bold(0, 1), bold(3, 1)] })
  })

  // A composition event that repeats the text within 250 ms of the end is taken as an echo and
  // ignored. After 300 ms, or as plain `insertText`, the same text counts as new typing and
  // appears twice.
  test.each([
    ['insertCompositionText', 250, 'anihaod'],
    ['insertCompositionText', 300, 'anihaonihaod'],
    ['insertText', 0, 'anihaonihaod'],
  ])(
    'an %s of the same text %d ms after compositionend gives %s',
    async (type, delay, expected) => {
      const { node, composition, input } = await composeOverSelection()
      vi.useFakeTimers()
      composition.onCompositionEnd('nihao')
      vi.advanceTimersByTime(delay)
      input('nihao', type)
      expect(node.text).toBe(expected)
    },
  )

  test('canceling restores text, runs and selection', async () => {
    const { editor, node, composition, input } = await composeOverSelection()
    input('')
    composition.onCompositionEnd('')
    expect(node).toMatchObject({ text: 'abcd', styleRuns: [bold(3, 1)] })
    // The selection was made leftwards, so the cursor has to come back before its anchor.
    expect(editor.textEditor?.state).toMatchObject({ cursor: 1, selectionAnchor: 3 })
  })
})

test('the caret blinks by repaints alone, and a reset restarts the interval', async () => {
  const { editor } = await editText('a')
  vi.useFakeTimers()
  const { sceneVersion } = editor.state
  const blink = createCaretBlink(editor)
  const visibleAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return editor.textEditor?.caretVisible
  }
  blink.resetBlink()
  // The caret hides 530 ms after a reset, and 700 ms falls in that first hidden phase. The second
  // reset shows it again and counts from zero, so it is still visible after 529 ms and hidden 1 ms
  // later.
  expect(visibleAfter(700)).toBe(false)
  blink.resetBlink()
  expect([visibleAfter(529), visibleAfter(1)]).toEqual([true, false])
  blink.stopBlink()
  // No timer may be left after the stop, and an unchanged `sceneVersion` shows that blinking did
  // not count as a change to the scene.
  expect([vi.getTimerCount(), editor.state.sceneVersion]).toEqual([0, sceneVersion])
})
