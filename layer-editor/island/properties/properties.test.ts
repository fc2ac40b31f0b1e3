/*
 * Exercises the property setters on a real island and checks both the node in the graph and the
 * document that the service receives. The first part covers numbers, colors, text and alignment,
 * and the font tests then control when each face finishes loading, to check what happens to a
 * choice that is still waiting. `setTimeout` is the promise version here, so awaiting it without a
 * delay lets pending work run.
 */
import { setTimeout } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { alignedSide } from '../../../engine/document/text/text-alignment'
import { createCanvasInputController } from '../../../engine/editor/input/canvas-input-controller'
import { runExport } from '../../export/run-export'
import type { LoadFont } from '../../fonts/preload-document-fonts'
import {
  layerDocument,
  layerFont,
  layerNode,
  manifestFont,
  textLayer,
} from '../../testing/layer-documents'
import { openIsland } from '../../testing/open-island'
import { disposeIsland } from '../dispose-island'
import type { Island } from '../island'
import { ensureSaved } from '../sync/ensure-saved'
import { setFontSize, toggleDecoration } from '../text/apply-text-style'
import { canToggleItalic, selectFontFamily, toggleBold, toggleItalic } from '../text/change-font'
import { fontPickerOptions } from '../text/font-lists'
import { disableLocalFonts } from '../text/toggle-local-fonts'
import { redoInIsland, undoInIsland } from '../tools/undo-redo'
import { fillControl, setFillColor } from './fill-color'
import { setHorizontalAlign, setLineHeight } from './paragraph-style'
import { setGeometry } from './set-geometry'
import { setText } from './set-text'
import { setShadowEnabled, setShadowOffset } from './text-shadow'
import { setStrokeColor, setStrokeEnabled } from './text-stroke'

/**
 * The first list holds the upright weights and the second the italic ones. Noto Sans SC has no
 * italic face and Serif has only weight 300, which the font tests rely on.
 */
const fontManifest = {
  version: '1',
  fonts: [
    manifestFont('Noto Sans SC', [400, 700]),
    manifestFont('Serif', [300], [300]),
    manifestFont('Slow', [400]),
    manifestFont('Full', [400, 700], [400, 700]),
    manifestFont('Other', [400, 700], [400, 700]),
  ],
}

/**
 * Leaves `text` selected, so setters without a `nodeId` act on it. Its size of 20 is the base of
 * the line heights expected below.
 */
async function open(options: Parameters<typeof openIsland>[1] = {}) {
  const nodes = [
    textLayer('text', 'abcd', { font: layerFont(20, 500) }),
    layerNode('box', 'rectangle'),
    layerNode('photo', 'image', { asset_id: 'photo' }),
  ]
  const opened = await openIsland(layerDocument({ nodes }), { fontManifest, ...options })
  opened.editor.select(['text'])
  return opened
}

test('a huge number cannot make the saved document unreadable', async () => {
  const { island, service } = await open({ renderer: true })
  // The factor is cut to 1e6 before it is multiplied by the font size. Multiplying 1e308 by 20
  // would give Infinity, which JSON turns into null.
  setLineHeight(island, 1e308)
  await ensureSaved(island)
  expect(service.node('text')).toMatchObject({ height: expect.any(Number), line_height: 1e6 })
})

test('a number goes to the layer it was typed for, within its limits', async () => {
  const { island, editor, node } = await open()
  // NaN counts as 0, a width of -5 becomes 1, and opacity is given in percent, so 150 ends at 1.
  // The call without a `nodeId` goes to the selected text.
  setGeometry(island, 'x', Number.NaN, { nodeId: 'box' })
  setGeometry(island, 'width', -5, { nodeId: 'box' })
  setGeometry(island, 'opacity', 40)
  setGeometry(island, 'opacity', 150, { nodeId: 'box' })
  expect(node('box')).toMatchObject({ x: 0, width: 1, opacity: 1 })
  expect(node('text')).toMatchObject({ x: 10, opacity: 0.4 })
  expect(editor.undo.undoLabel).toBe('修改不透明度')
})

test('a new width scales the layers in a group and the outline of a path', async () => {
  const { island, editor, node } = await openIsland(
    layerDocument({
      nodes: [
        layerNode('group', 'group', { x: 0, y: 0, width: 100, height: 100 }),
        layerNode('child', 'rectangle', {
          parent_id: 'group',
          x: 50,
          y: 0,
          width: 50,
          height: 100,
        }),
        layerNode('path', 'path', { width: 50, height: 50, geometry: 'M 0 0 L 50 0 L 50 50 Z' }),
      ],
    }),
  )
  // The largest x of the path's vertices, which shows whether the outline was scaled along with
  // the node's width.
  const outlineWidth = () =>
    Math.max(...(node('path').vectorNetwork?.vertices.map(({ x }) => x) ?? []))
  setGeometry(island, 'width', 200, { nodeId: 'group' })
  setGeometry(island, 'width', 150, { nodeId: 'path' })
  // The group doubles from 100 to 200, so the child moves from 50 to 100 and doubles in width,
  // while its height stays.
  expect(node('child')).toMatchObject({ x: 100, width: 100, height: 100 })
  expect([node('path').width, outlineWidth()]).toEqual([150, 150])
  undoInIsland(island)
  undoInIsland(island)
  expect(node('child')).toMatchObject({ x: 50, width: 50 })
  expect([outlineWidth(), editor.undo.canUndo]).toEqual([50, false])
})

test('a drag in the color picker is one undo step; an image has no fill color', async () => {
  const { island, editor } = await open()
  editor.select(['box'])
  // Both calls carry the same key, so the single undo below goes back to the color before the
  // first one.
  for (const opacity of [0.9, 0.5])
    setFillColor(island, { color: '#FF0000', opacity }, { coalesceKey: 'drag' })
  expect(fillControl(island)).toEqual({ color: '#FF0000', opacity: 0.5, mixedColors: null })
  undoInIsland(island)
  expect([fillControl(island)?.color, editor.undo.canUndo]).toEqual(['#000000', false])

  editor.select(['photo'])
  // Must leave no undo entry either, not just an unchanged picture.
  setFillColor(island, { color: '#FF0000', opacity: 1 })
  expect([fillControl(island), editor.undo.canUndo]).toEqual([null, false])
})

test('styles apply to the characters selected on the canvas and follow them through the text area', async () => {
  const { island, editor, service, node } = await open({ renderer: true })
  editor.startTextEditing('text')
  // Puts the caret behind "abcd" and extends the selection one character to the left, so the
  // styles below go to the "d".
  editor.textEditor!.moveToLineEnd(false)
  editor.textEditor!.moveLeft(true)
  setFillColor(island, { color: '#FF0000', opacity: 0.5 })
  toggleDecoration(island, 'UNDERLINE')
  // The two characters put in front move the styled "d" from index 3 to 5, where the saved run is
  // expected.
  setText(island, '++abcd')
  // 0.2 is raised to the minimum of 0.5, which gives 10 at font size 20.
  setLineHeight(island, 0.2)

  expect(editor.state.editingTextId).toBeNull()
  expect(node('text').lineHeight).toBe(10)
  expect(fillControl(island)?.mixedColors).toEqual([
    { color: '#112233', opacity: 1 },
    { color: '#FF0000', opacity: 0.5 },
  ])
  await ensureSaved(island)
  // The opacity of 0.5 is saved as the last two digits of the fill, 80 in hexadecimal, or 128 of
  // 255.
  expect(service.node('text')?.style_runs).toEqual([
    { start: 5, end: 6, fill: '#FF000080', text_decoration: 'underline' },
  ])
})

test('a word retyped in the text area keeps its style, also after an undo', async () => {
  const { island, editor, node } = await open()
  const style = { fontWeight: 700 }
  editor.updateNode('text', { text: 'a summer b', styleRuns: [{ start: 2, length: 6, style }] })
  // Replaces the characters from `start` to `end` and reports where the new ones are in the
  // resulting text, as `setText` expects in `inserted`.
  const type = (characters: string, start: number, end = start) => {
    const { text } = node('text')
    setText(island, text.slice(0, start) + characters + text.slice(end), {
      inserted: [start, start + characters.length],
    })
  }
  // The letters that the words share must not count as unchanged.
  type('s', 2, 8)
  // The word grows from "s" to "sp" and "spx", goes back to "sp" with the undo, and ends as
  // "spring". Each letter is added right behind the styled run and has to join it.
  type('p', 3)
  type('x', 4)
  undoInIsland(island)
  type('ring', 4)
  expect(node('text')).toMatchObject({
    text: 'a spring b',
    styleRuns: [{ start: 2, length: 6, style }],
  })
  // Back at "a summer b", where the run covers 2 to 8. An "s" typed at 8 is now an ordinary
  // addition behind the word and stays outside the run.
  while (editor.undo.canUndo) undoInIsland(island)
  type('s', 8)
  expect(node('text')).toMatchObject({
    text: 'a summers b',
    styleRuns: [{ start: 2, length: 6, style }],
  })
})

// Each row holds the text, its bold part, the pasted text and the part expected to be bold. A
// number that changes takes the style as a whole, so "9,99 €" becomes "19,99 €", while a style on
// the single character 秋 does not spread to its neighbors.
test.each([
  ['Nur 9,99 € bis Sontag', '9,99 €', 'Nur 9,99 € bis Sonntag', '9,99 €'],
  ['Nuhr 9,99 € bis Sontag', '9,99 €', 'Nur 19,99 € bis Sonntag', '19,99 €'],
  ['"Best" price', 'Best', '„Best“ price', 'Best'],
  ['20% auf alles', '20%', '20 % auf Alles', '20 %'],
  ['秋日礼盒上市了', '秋', '秋日礼盒上市啦', '秋'],
  ['新品仅99元起', '99元', '新品只要88元起', '88元'],
  ['Sale', 'Sale', 'Sale now', 'Sale now'],
])('"%s" with a bold "%s", pasted over as "%s", has a bold "%s"', async (...texts) => {
  const [before, boldBefore, after, boldAfter] = texts
  const { island, editor, node } = await open()
  // `indexOf` finds the first occurrence, so a word in the table must not appear earlier in its
  // text.
  const boldRun = (text: string, word: string) => [
    { start: text.indexOf(word), length: word.length, style: { fontWeight: 700 } },
  ]
  editor.updateNode('text', { text: before, styleRuns: boldRun(before, boldBefore) })
  // The whole text counts as inserted, so the kept parts can be found only by comparing the old
  // text with the new one.
  setText(island, after, { inserted: [0, after.length] })
  expect(node('text').styleRuns).toEqual(boldRun(after, boldAfter))
})

test('the text area takes the first content of a new text that is being edited', async () => {
  const { island, editor, node } = await open({ renderer: true })
  editor.setTool('TEXT')
  const input = createCanvasInputController(editor)
  const point = { x: 50, y: 50 }
  const pointer = { page: point, screen: point, client: point, button: 0 }
  // A click with the text tool creates an empty text and starts editing it on the canvas.
  input.press({ ...pointer, shiftKey: false, altKey: false })
  input.release()
  const id = editor.state.editingTextId!
  setGeometry(island, 'x', 80)
  setText(island, 'a')
  expect([node(id).text, editor.state.editingTextId]).toEqual(['a', null])
  // Creating the layer, moving it and typing into it form a single undo step, so one undo removes
  // the layer and one redo brings back both the text and x = 80.
  undoInIsland(island)
  expect([editor.graph.getNode(id), editor.undo.canUndo]).toEqual([undefined, false])
  redoInIsland(island)
  expect(node(id)).toMatchObject({ text: 'a', x: 80 })
})

test('the line height follows the size of each character', async () => {
  const { island, editor, node } = await open()
  editor.updateNode('text', { styleRuns: [{ start: 1, length: 1, style: { fontSize: 40 } }] })
  // 1.5 times 20 gives 30 for the text, and 1.5 times 40 gives 60 for the larger character.
  setLineHeight(island, 1.5)
  expect(node('text')).toMatchObject({
    lineHeight: 30,
    styleRuns: [{ start: 1, length: 1, style: { fontSize: 40, lineHeight: 60 } }],
  })
})

test('text stays on the side that an alignment button names when its direction changes', async () => {
  const { island, node } = await open()
  // Both texts go into the same layer, so the second one starts with the alignment that the first
  // one was given. A right-to-left text comes first, to make the direction change twice.
  const sides = ['שלום', '你好'].map((text) => {
    setText(island, text)
    const side = alignedSide(node('text'))
    setHorizontalAlign(island, 'RIGHT')
    return [side, alignedSide(node('text'))]
  })
  expect(sides).toEqual([
    ['LEFT', 'RIGHT'],
    ['RIGHT', 'RIGHT'],
  ])
})

test('stroke and shadow keep their values while switched off', async () => {
  const { island, service } = await open()
  // Saves after each switch, so the result is what the service holds and not just the state of the
  // node.
  const toggleBoth = async (enabled: boolean) => {
    setStrokeEnabled(island, enabled)
    setShadowEnabled(island, enabled)
    await ensureSaved(island)
    return service.node('text')
  }
  await toggleBoth(true)
  setStrokeColor(island, { color: '#00FF00', opacity: 0.5 })
  setShadowOffset(island, 'y', -7)
  // The saved document has no values while the effects are off, so the ones that return below must
  // come from the node.
  expect(await toggleBoth(false)).toMatchObject({ stroke: null, shadow: null })
  expect(await toggleBoth(true)).toMatchObject({
    stroke: { color: '#00FF00', opacity: 0.5, width: 1 },
    shadow: { color: '#00000040', blur: 4, offset_x: 2, offset_y: -7 },
  })
})

describe('font changes', () => {
  const bytes = new Uint8Array(1)

  test('use the faces that the family has', async () => {
    const loadFont = vi.fn<LoadFont>(async () => bytes)
    const { island, node } = await open({ loadFont })
    await toggleItalic(island)
    await toggleBold(island)
    await toggleBold(island)
    await selectFontFamily(island, 'Serif')
    await toggleBold(island)
    await toggleItalic(island)
    // Shows which toggles need no load: italic for Noto Sans SC, which has no such face, and bold
    // for Serif, which has one weight. Bold takes the text from 500 to 700, and the second toggle
    // goes to Regular.
    expect(loadFont.mock.calls.map(([, style]) => style)).toEqual([
      'Bold',
      'Regular',
      'Light',
      'Light Italic',
    ])
    expect(node('text')).toMatchObject({ fontFamily: 'Serif', fontWeight: 300, italic: true })
  })

  /** Loads every face at once, except those of the family "Slow", which wait for `finish`. */
  function slowFont() {
    let finish = () => {}
    // The promise runs its callback at once, so `finish` already resolves the load when it is
    // returned below.
    const slowLoad = new Promise<Uint8Array>((resolve) => {
      finish = () => resolve(bytes)
    })
    const loadFont = vi.fn<LoadFont>(async (family) => (family === 'Slow' ? slowLoad : bytes))
    return { loadFont, finish }
  }

  test('are canceled by a later choice for the same characters', async () => {
    const { loadFont, finish } = slowFont()
    const { island, editor, node } = await open({ loadFont })
    // Not awaited, so this choice is still loading when Serif is chosen.
    const slowChoice = selectFontFamily(island, 'Slow')
    await selectFontFamily(island, 'Serif')
    finish()
    await slowChoice
    expect(node('text').fontFamily).toBe('Serif')
    undoInIsland(island)
    // A single undo empties the history, so the canceled choice left no entry.
    expect(editor.undo.canUndo).toBe(false)
  })

  // Each case does its interruption while the font for the selected "d" is still loading.
  test.each<[string, (opened: Awaited<ReturnType<typeof open>>) => void]>([
    ['another layer is selected', ({ editor }) => editor.select(['box'])],
    ['another view is shown', ({ island }) => island.store.setState({ viewMode: 'clean' })],
    ['machine fonts are switched off', ({ island }) => disableLocalFonts(island)],
    ['other characters are selected', ({ editor }) => editor.textEditor!.selectAll()],
    [
      'text is inserted before and after them',
      ({ island }) => {
        setText(island, '++abcd')
        setText(island, '++abcd++')
      },
    ],
  ])('apply to the characters that they were made for when %s', async (_, interrupt) => {
    const { loadFont, finish } = slowFont()
    const opened = await open({ renderer: true, loadFont })
    const { island, editor, node } = opened
    editor.startTextEditing('text')
    editor.textEditor!.moveToLineEnd(false)
    editor.textEditor!.moveLeft(true)
    const choice = selectFontFamily(island, 'Slow')
    interrupt(opened)
    finish()
    await setTimeout()
    // One case left the view at `clean`; the choice is awaited with the source view shown in all
    // cases.
    island.store.setState({ viewMode: 'source' })
    await choice
    const { text, fontFamily, styleRuns } = node('text')
    const style = { fontFamily: 'Slow', fontWeight: 400 }
    // Looks up the "d" in the final text, because the inserted characters move it from 3 to 5 in
    // one case.
    expect(styleRuns).toEqual([{ start: text.indexOf('d'), length: 1, style }])
    expect(fontFamily).toBe('Noto Sans SC')
  })

  test.each([
    ['an export starts', (island: Island) => runExport(island, 'png', 'source', async () => true)],
    ['the editor closes', disposeIsland],
  ])('are saved when %s before the font has loaded', async (_, end) => {
    // `finish` is not taken, so the font never loads and saving cannot depend on its arrival.
    const { loadFont } = slowFont()
    const { island, service } = await open({ renderer: true, loadFont })
    void selectFontFamily(island, 'Slow')
    await setTimeout()
    await end(island)
    expect(service.node('text')?.font).toMatchObject({ family: 'Slow', weight: 400 })
  })

  test('to some characters stay when a slower, earlier change of the whole text applies', async () => {
    const { loadFont, finish } = slowFont()
    const { island, editor, node } = await open({ renderer: true, loadFont })
    // Made before the canvas edit starts, so this choice is for the whole text, while the next one
    // is for a single character.
    const choices = [selectFontFamily(island, 'Slow')]
    editor.startTextEditing('text')
    editor.textEditor!.moveLeft(true)
    choices.push(selectFontFamily(island, 'Serif'))
    await setTimeout()
    finish()
    await Promise.all(choices)
    expect(node('text').fontFamily).toBe('Slow')
    expect(node('text').styleRuns).toMatchObject([{ length: 1, style: { fontFamily: 'Serif' } }])
  })

  test.each([
    [0, 10, 20],
    [20, 10, 0],
    [10, 20, 0],
  ])('all apply, with those made while they load (delays %i, %i, %i ms)', async (...delays) => {
    // Each load takes the next delay from the row, so the three rows make the loads finish in
    // different orders.
    const loadFont = vi.fn<LoadFont>(async () => {
      await setTimeout(delays.shift())
      return bytes
    })
    const { island, editor, node } = await open({ loadFont })
    editor.updateNode('text', { fontFamily: 'Full', fontWeight: 400 })
    const choices = [toggleBold(island), selectFontFamily(island, 'Other'), toggleItalic(island)]
    // These edits run at once while the faces are loading, and the late font changes must not
    // overwrite them.
    toggleDecoration(island, 'UNDERLINE')
    setFontSize(island, 33)
    setText(island, 'longer text')
    await Promise.all(choices)
    expect(node('text')).toMatchObject({
      text: 'longer text',
      fontFamily: 'Other',
      fontWeight: 700,
      italic: true,
      fontSize: 33,
      textDecoration: 'UNDERLINE',
    })
  })

  test('of the family leave a word bold that a shortcut made bold meanwhile', async () => {
    const { loadFont, finish } = slowFont()
    const { island, editor, node } = await open({ loadFont })
    const choice = selectFontFamily(island, 'Slow')
    const styleRuns = [{ start: 0, length: 2, style: { fontWeight: 700 } }]
    // Stands for the shortcut: it changes the node directly, without the font functions of the
    // island.
    editor.updateNodeWithUndo('text', { styleRuns })
    finish()
    await choice
    expect(node('text')).toMatchObject({ fontFamily: 'Slow', styleRuns })
  })

  test('include removing a slant that a shortcut gave to a family without italic faces', async () => {
    const { island, editor, node } = await open({ loadFont: async () => bytes })
    // The family has no italic face, so a slant cannot be added, but one that is already there can
    // be removed.
    expect(canToggleItalic(island)).toBe(false)
    editor.updateNodeWithUndo('text', { italic: true })
    expect(canToggleItalic(island)).toBe(true)
    await toggleItalic(island)
    expect(node('text').italic).toBe(false)
  })

  test('leave the text alone when the face fails to load', async () => {
    // A null result counts as a failed load: the document stays saved and the notice names the
    // family.
    const { island, state } = await open({ loadFont: async () => null })
    await selectFontFamily(island, 'Serif')
    expect(state()).toMatchObject({
      saveState: 'saved',
      noticeText: '字体“Serif”加载失败，请检查网络后重试。',
    })
  })

  test("the picker also offers the text's own family when no list has it", async () => {
    const { island } = await open({ fontManifest: { version: 'fallback', fonts: [] } })
    expect(fontPickerOptions(island).map(({ label }) => label)).toEqual(['Noto Sans SC'])
  })
})
