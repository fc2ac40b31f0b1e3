/*
 * Drives one `TextEditor` with paragraphs shaped from real fonts and checks the caret, selection
 * and text after clicks, moves and edits. `edit` starts a session at font size 20, where a Chinese
 * character is 20 wide, which gives the expected offsets and positions. The editor is shared, so
 * each test ends with `stop`, which also deletes the paragraph.
 */
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import type { NodeChanges } from '../../../document/records/scene-node'
import { fontManager } from '../../../fonts/font-manager'
import { readChineseFont } from '../../../fonts/testing/test-fonts'
import { renderText } from '../draw-text'
import { buildParagraph } from '../paragraph/build-paragraph'
import {
  createTextResources,
  drawInk,
  fontsSettled,
  inkBounds,
  SURFACE_SIZE,
  textNode,
} from '../testing/text-fixture'
import type { TextResources } from '../text-resources'
import { TextEditor } from './text-editor'

/**
 * One grapheme of 8 code units: three emoji of 2 units each, held together by two joiners of 1.
 */
const FAMILY = '👨‍👩‍👧'

let resources: TextResources
let editor: TextEditor
beforeAll(async () => {
  resources = await createTextResources()
  // Settles the fonts for an Arabic letter up front, since the tests lay out Arabic without
  // waiting.
  await fontsSettled(resources, textNode('م'))
  editor = new TextEditor(resources.graphicsLibrary)
  editor.setRenderer({
    // A getter, so that the editor sees the generation change when a test marks a font as loaded.
    // A copied number would never become stale.
    get fontGeneration() {
      return fontManager.generation()
    },
    buildParagraph: (...args) => buildParagraph(resources, ...args),
  })
})
afterEach(() => editor.stop())

function edit(text: string, fields: NodeChanges = {}) {
  const node = textNode(text, { fontSize: 20, ...fields })
  editor.start(node)
  return node
}

function caretAt(offset: number) {
  // Writes the offset directly instead of moving there, which leaves any upstream mark of the
  // editor as it was.
  editor.state!.cursor = offset
  return editor.getCaretRect()!
}

function graphemeBoundaries(text: string): number[] {
  // The end of the text is added because the segments give only their starts. Empty text yields
  // just 0.
  return [...Array.from(new Intl.Segmenter().segment(text), ({ index }) => index), text.length]
}

/** The cursor after each of the moves. */
function cursors(...moves: Extract<keyof TextEditor, `move${string}`>[]) {
  return moves.map((move) => {
    editor[move]()
    return editor.state?.cursor
  })
}

describe.each(['TOP', 'CENTER', 'BOTTOM'] as const)('aligned to the %s', (textAlignVertical) => {
  test.each<[string, NodeChanges]>([
    ['AVA office', {}],
    ['中文排版很长会自动换行 and wraps', { width: 130, lineHeight: 34 }],
    [`a😀${FAMILY}e\u0301x`, {}],
    ['\n中\n\nab \n', { textAlignHorizontal: 'CENTER' }],
    ['مرحبا بكم\nمن', {}],
    ['große straße', { textCase: 'UPPER' }],
    ['', { textAlignHorizontal: 'RIGHT' }],
  ])('a click on each caret of %j returns its offset', (text, fields) => {
    edit(text, { textAlignVertical, ...fields })
    const offsets = graphemeBoundaries(text)
    const clicked = offsets.map((offset) => {
      const { x, y0, y1 } = caretAt(offset)
      // Clicks at half the caret's height, clear of the neighboring lines.
      editor.setCursorAt(x, (y0 + y1) / 2)
      return editor.state?.cursor
    })
    expect(clicked).toEqual(offsets)
  })

  test('caret and selection lie on the drawn ink', () => {
    const node = edit('H国H', { textAlignVertical, textAlignHorizontal: 'CENTER', lineHeight: 30 })
    const ink = inkBounds(
      drawInk(resources, (canvas, paint) => renderText(resources, canvas, node, paint)),
    )!
    const [start, end] = [caretAt(0), caretAt(3)]
    // The gaps are measured outward from the ink on all four sides, so a negative one means that
    // the caret box cuts into the glyphs.
    for (const gap of [
      ink.minX - start.x,
      end.x - ink.maxX,
      ink.minY - start.y0,
      end.y1 - ink.maxY,
    ]) {
      expect(gap).toBeGreaterThanOrEqual(0)
      expect(gap).toBeLessThan(10)
    }
    editor.selectAll()
    expect(editor.getSelectionRects()[0]).toMatchObject({ x: start.x, y: start.y0 })
  })
})

test('empty text has a caret, and a final line feed moves it to the next line', () => {
  const node = edit('', { lineHeight: 30, textAlignHorizontal: 'CENTER' })
  const caret = { x: SURFACE_SIZE.width / 2, y0: 0, y1: 30 }
  expect(editor.getCaretRect()).toEqual(caret)
  editor.insert('中\n', node)
  expect(editor.getCaretRect()).toEqual({ ...caret, y0: 30, y1: 60 })
  // The caret is centered over the only glyph when it moves up, so either side of it is accepted.
  // The end of that line is 1, before the line feed.
  expect(cursors('moveToLineStart', 'moveUp', 'moveToLineEnd', 'moveDown')).toEqual([
    2,
    expect.any(Number),
    1,
    2,
  ])
})

test('replaces the selection and deletes by grapheme', () => {
  const node = edit(`ab${FAMILY}😀`)
  editor.backspace(node)
  editor.moveLeft()
  // Backspace has removed the last emoji, and the caret has moved from 10 over the 8 units of the
  // family to 2.
  expect(editor.getDeletionRange(true)).toEqual([2, 10])
  editor.delete(node)
  // The caret is at the end of the text by now, so this second deletion must change nothing.
  editor.delete(node)
  editor.moveLeft(true)
  expect(editor.getSelectedText()).toBe('b')
  editor.insert('中文', node)
  expect(editor.state).toMatchObject({ cursor: 3, selectionAnchor: null })
  expect(editor.stop()).toEqual({ nodeId: node.id, text: 'a中文' })
  expect([editor.isActive, editor.getCaretRect(), editor.getSelectionRects()]).toEqual([
    false,
    null,
    [],
  ])
})

test('moves by word and by line, in Chinese too', () => {
  edit('one, two')
  expect(cursors('moveWordLeft', 'moveWordLeft', 'moveWordRight', 'moveWordRight')).toEqual([
    5, 0, 3, 8,
  ])
  edit('中文排版 \n第二行字\n三')
  // From offset 12, at x = 20, up leads to 7 on the second line. Its end is 10, at x = 80, and up
  // from there leads to 4, before the space.
  expect(cursors('moveUp', 'moveToLineEnd', 'moveUp', 'moveToLineStart', 'moveDown')).toEqual([
    7, 10, 4, 0, 6,
  ])
})

test('the caret stays at the end of a wrapped line, whose offset also starts the next line', () => {
  // Four characters of 20 fit into 85, so the lines start at 0, 4 and 8.
  const node = edit('一二三四五六七八九十', { width: 85, lineHeight: 30 })
  const caret = () => [editor.state?.cursor, editor.getCaretRect()?.x, editor.getCaretRect()?.y0]
  editor.setCursorAt(84, 15)
  expect(caret()).toEqual([4, 80, 0])
  editor.moveDown()
  expect(caret()).toEqual([8, 80, 30])
  // The repeated move must stay at 8. If the caret counted as the start of the third line, it
  // would go on to 10.
  expect(cursors('moveToLineStart', 'moveToLineEnd', 'moveToLineEnd')).toEqual([4, 8, 8])
  expect(caret()).toEqual([8, 80, 30])
  editor.setCursorAt(1, 75)
  // The same offset 8 as before, but reached from the third line, so the caret is drawn at that
  // line's left edge.
  expect(caret()).toEqual([8, 0, 60])
  editor.selectLineAt(84, 15)
  expect(editor.getSelectedText()).toBe('一二三四')
  editor.insert('甲', node)
  expect(caret()).toEqual([1, 20, 0])
})

test('arrow keys move visually in right-to-left text', () => {
  edit('مرحبا')
  // The caret starts at offset 5, the left edge. Right goes back to 4, the right edge is 0, left
  // goes on to 1, and the left edge is 5 again.
  expect(cursors('moveRight', 'moveToLineEnd', 'moveLeft', 'moveToLineStart')).toEqual([4, 0, 1, 5])
})

test('selects words and lines, and an arrow key collapses the selection', () => {
  edit('one-two  x\n第二行')
  const selected = (select: () => void) => {
    select()
    return editor.getSelectedText()
  }
  // Offset 3 is the hyphen, which touches "one". Offset 8 lies between two spaces, so nothing is
  // selected.
  expect([1, 3, 4, 8].map((offset) => selected(() => editor.selectWord(offset)))).toEqual([
    'one',
    'one',
    'two',
    '',
  ])
  expect(selected(() => editor.selectLineAt(5, 40))).toBe('第二行')
  // Extending keeps the anchor at 11, where the selected second line starts, and drops the rest of
  // that line.
  expect(selected(() => editor.setCursorAt(0, 0, true))).toBe('one-two  x\n')
  expect(cursors('moveRight')).toEqual([11])
})

test('the caret follows a font that arrives during the edit', async () => {
  edit('Wide WWW', { fontFamily: 'Late' })
  const before = editor.getCaretRect()!
  fontManager.markLoaded('Late', 'Regular', await readChineseFont())
  expect(editor.getCaretRect()!.x).not.toBeCloseTo(before.x)
})

test('random editing never splits a surrogate pair or loses the caret', () => {
  const node = edit('', { width: 120 })
  let seed = 1
  const random = (limit: number) => {
    // A fixed seed makes each run repeat the same steps, so a failure can be reproduced.
    seed = (seed * 48271) % 0x7fffffff
    return seed % limit
  }
  const inserts = ['a', '中', '😀', FAMILY, '𠮷', ' ', '\n', '#️⃣']
  const moves = [
    'moveLeft',
    'moveRight',
    'moveUp',
    'moveDown',
    'moveWordLeft',
    'moveWordRight',
    'moveToLineStart',
    'moveToLineEnd',
  ] as const
  const insert = () => editor.insert(inserts[random(inserts.length)]!, node)
  const move = () => editor[moves[random(moves.length)]!](random(8) === 0)
  // Repeated entries are weights: 4 of 10 actions insert and 3 move, so the text tends to grow.
  const actions = [
    insert,
    insert,
    insert,
    insert,
    move,
    move,
    move,
    () => editor.backspace(node),
    () => editor.delete(node),
    () => editor.setCursorAt(random(130), random(240)),
  ]
  for (let step = 0; step < 600; step++) {
    // Leaves a word selected now and then, so that the next action may have to replace or collapse
    // a selection.
    if (step % 100 === 99) editor.selectWordAt(random(130), random(240))
    else actions[random(actions.length)]!()
    const { text, cursor } = editor.state!
    // With the `u` flag this matches only a surrogate that has lost its partner.
    expect(text).not.toMatch(/\p{Cs}/u)
    expect(graphemeBoundaries(text)).toContain(cursor)
    expect(editor.getCaretRect(), JSON.stringify([text, cursor])).not.toBeNull()
  }
})
