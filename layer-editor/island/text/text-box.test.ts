/*
 * Checks where text boxes and their glyphs end up after style changes, content edits, handle
 * drags, undo, saving and reopening. The usual course is to open a document with one selected
 * layer, keep a picture or the node's old fields, act, and compare. Pictures show whether glyphs
 * moved, while the fields show whether the box around them has the right size. Many expected
 * numbers come from text of size 20, where a full-width character is 20 px wide and a line is 24
 * px high.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { LayerNode } from '../../../contract/layer-document'
import { localToPage } from '../../../engine/document/geometry/node-transform'
import type { Point } from '../../../engine/document/records/point'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { Editor } from '../../../engine/editor/create-editor'
import { createCanvasInputController } from '../../../engine/editor/input/canvas-input-controller'
import { getEditedText, insertText } from '../../../engine/editor/input/text/edited-text'
import { fontManager } from '../../../engine/fonts/font-manager'
import { disableWebFonts } from '../../../engine/fonts/testing/test-fonts'
import { countDifferentPixels } from '../../../engine/render/testing/scene-fixture'
import { lateFonts } from '../../testing/late-fonts'
import { layerDocument, layerFont, recognizedText, textLayer } from '../../testing/layer-documents'
import { fakeScreen, openIsland } from '../../testing/open-island'
import { unclippedPixels, viewPixels } from '../../testing/view-pixels'
import type { Island } from '../island'
import { setGeometry } from '../properties/set-geometry'
import { setText } from '../properties/set-text'
import { ensureSaved } from '../sync/ensure-saved'
import { redoInIsland, undoInIsland } from '../tools/undo-redo'
import { applyTextStyle, setFontSize } from './apply-text-style'

/**
 * Three lines of 24 px leave 48 px of this height free, so the vertical alignment decides where
 * the glyphs are.
 */
const BOX = { x: 100, y: 100, width: 100, height: 120 }
/**
 * Four characters at size 80 need 320 px, far more than the 200 px width, so a pending fit has to
 * shrink them.
 */
const OVERSIZED = { text_fit: 'pending', font: layerFont(80), width: 200, height: 60 }

/**
 * The layer is selected because the setters under test receive only the island and no node id.
 * `options` is spread last, so a caller can override the renderer setting.
 */
async function open(layer: LayerNode, options: Parameters<typeof openIsland>[1] = {}) {
  const document = layerDocument({ nodes: [layer], canvas: { width: 400, height: 400 } })
  const opened = await openIsland(document, { renderer: true, ...options })
  opened.editor.select([layer.id])
  return opened
}

/**
 * Takes the second picture at the moment of the call, so `pixels` has to be captured before the
 * action under test.
 */
function expectPixels(island: Island, pixels: Uint8Array): void {
  expect(countDifferentPixels(viewPixels(island), pixels, 2)).toBe(0)
}

/** Drags the right handle of a 24 px high text from x = 100 to 45. Returns the release function. */
function narrowText(editor: Editor, node: SceneNode): () => void {
  // Positions are given in the node's own axes and converted to the page, so the drag narrows the
  // box along its text even when it is rotated. y = 12 is the middle of the 24 px height, where
  // the right handle lies.
  const input = createCanvasInputController(editor, { keepParents: true })
  const pointer = (x: number) => {
    const page: Point = localToPage(node, editor.graph, { x, y: 12 })
    return { page, screen: page, client: page, button: 0, shiftKey: false, altKey: false }
  }
  // Without pan and at zoom 1, page and screen positions coincide, which lets `pointer` pass one
  // point for both.
  Object.assign(editor.state, { panX: 0, panY: 0, zoom: 1 })
  input.press(pointer(100))
  input.move(pointer(45))
  // The drag is left open so that the caller can take a picture before letting go.
  return input.release
}

// Shrinking the box from 120 to 72 px must move its top edge by 0, 24 or 48 px for top, center and
// bottom, measured along the rotated axis. Otherwise the glyphs shift and the pixel comparisons
// fail.
describe.each([
  { text_align_vertical: 'top', rotation: 90 },
  { text_align_vertical: 'center', rotation: 0 },
  { text_align_vertical: 'bottom', rotation: 30 },
])('text aligned $text_align_vertical, rotated by $rotation°', (placement) => {
  // `fields` comes last, so a test can replace the height of `BOX`.
  const text = (content: string, fields: Partial<LayerNode> = {}) =>
    textLayer('text', content, { ...BOX, ...placement, ...fields })

  test('a box is fitted around the glyphs after a style change, and cannot be set lower', async () => {
    const { island, editor, node } = await open(text('一\n二\n三'))
    const pixels = viewPixels(island)
    // The three lines need 3 × 24 = 72 px. The height of 20 asked for next is below that, so the
    // box stays at 72.
    setFontSize(island, 20)
    setGeometry(island, 'height', 20)
    expect(node('text').height).toBe(72)
    expectPixels(island, pixels)
    editor.undoAction()
    editor.undoAction()
    expect(node('text')).toMatchObject(BOX)
  })

  test('text that a handle drag wraps stays where the drag showed it', async () => {
    const { island, editor, node } = await open(text('一二三四五', { height: 24 }))
    // At 45 px a line holds two characters, so the five wrap into three lines, 72 px high. The
    // picture is taken before the release, which must not move anything.
    const release = narrowText(editor, node('text'))
    const pixels = viewPixels(island)
    release()
    expect(node('text').height).toBe(72)
    expectPixels(island, pixels)
  })

  test('an edit ends the same whether its font comes before or after it', async () => {
    const fonts = await lateFonts()
    const fontFamily = fonts.newFamily()
    const edit = async () => {
      const opened = await open(text('一', { height: 24 }))
      applyTextStyle(opened.island, { fontFamily }, '修改字体')
      setText(opened.island, '一二三四五六\n七')
      await ensureSaved(opened.island)
      // The first save happens while the font may still be absent, the second after its arrival,
      // so a later correction of the box reaches the service too.
      await fonts.arrive()
      await ensureSaved(opened.island)
      return opened
    }
    // The order matters: the first run finds the family not yet loaded and makes it arrive, so the
    // second run starts with it present.
    const cold = await edit()
    const warm = await edit()
    // Six characters wrap into two lines at 100 px and the line break adds a third, hence at least
    // 72.
    expect(cold.service.node('text')?.height).toBeGreaterThanOrEqual(72)
    expect(cold.service.node('text')?.height).toBe(warm.node('text').height)
    expectPixels(cold.island, viewPixels(warm.island))
  })

  test('a copy of recognized text has its glyphs where the original has them', async () => {
    const fields = { ...BOX, ...placement, font: layerFont(40), line_height: 1 }
    const { island, editor, node } = await open(recognizedText('text', '一二三', fields))
    const pixels = viewPixels(island)
    // With the original deleted, only the copy is drawn, so equal pixels mean that it kept the
    // placement of the glyphs.
    editor.graph.cloneTree('text', node('text').parentId!)
    editor.graph.deleteNode('text')
    expectPixels(island, pixels)
  })
})

describe('recognized text that was edited', () => {
  // On the 400 px canvas this leaves 150 px on the left and 166 px on the right for text that
  // grows either way.
  const LINE = { x: 150, y: 100, width: 84, height: 24, text_align_vertical: 'center' } as const
  const ARABIC = 'تسعة أمنيات'
  // The Arabic fallback is awaited here so that the Arabic cases below can measure their glyphs at
  // once.
  beforeAll(async () => {
    disableWebFonts()
    await fontManager.ensureArabicFallback()
  })
  const replaceText = (island: Island) => setText(island, 'Nine Wishes')
  const replaceByArabic = (island: Island) => setText(island, ARABIC)
  // Replaces the whole text through an editing session on the canvas, a different path from
  // `setText` that must give the same placement.
  const typeOnCanvas = ({ editor }: Island, text = 'Nine Wishes') => {
    editor.startTextEditing('text')
    editor.textEditor!.selectAll()
    insertText(getEditedText(editor)!, text)
    editor.commitTextEdit()
  }

  // The number is the share of the width at which the text is anchored: 0 is the left edge, 0.5
  // the middle and 1 the right edge.
  test.each<[string, (island: Island) => void, number, Partial<LayerNode>]>([
    ['left', replaceText, 0, {}],
    ['left', (island) => typeOnCanvas(island), 0, { rotation: 90 }],
    ['left', (island) => setFontSize(island, 50), 0, { text_align_vertical: 'top' }],
    ['center', replaceText, 0.5, { rotation: 30 }],
    ['right', (island) => typeOnCanvas(island), 1, {}],
    ['left', replaceByArabic, 0, { text_align_vertical: 'top' }],
    ['right', (island) => typeOnCanvas(island, ARABIC), 1, { text_align_vertical: 'top' }],
  ])('stays one line and grows from its %s (%#)', async (text_align, edit, anchor, fields) => {
    const layer = recognizedText('text', '九枚如意', { ...LINE, text_align, ...fields })
    const { island, editor, node, service } = await open(layer)
    // Gives the page position of the anchor on the top edge. For the centred case, a width of 84
    // puts it at local x = 42, and the conversion makes the check hold for rotated text.
    const anchorOf = (text: SceneNode) =>
      localToPage(text, editor.graph, { x: anchor * text.width, y: 0 })
    const placementOf = ({ x, y, width, height, textAutoResize }: SceneNode) => {
      return { x, y, width, height, textAutoResize }
    }
    // A copy keeps the old values even if the graph changes the node in place.
    const before = { ...node('text') }
    const pixels = viewPixels(island)
    edit(island)
    expect(node('text').width).toBeGreaterThan(before.width)
    // A height below two font sizes leaves no room for a second line.
    expect(node('text').height).toBeLessThan(2 * node('text').fontSize)
    expect(anchorOf(node('text')).x).toBeCloseTo(anchorOf(before).x)
    expect(anchorOf(node('text')).y).toBeCloseTo(anchorOf(before).y)
    // Equality with the unclipped picture means that the grown box cuts off no part of a glyph.
    expectPixels(island, unclippedPixels(island))

    await ensureSaved(island)
    const reopened = await openIsland(service.document, { renderer: true })
    expectPixels(island, viewPixels(reopened.island))
    // A single undo has to revert the edit together with the change of the box, even after a save.
    editor.undoAction()
    expect(placementOf(node('text'))).toEqual(placementOf(before))
    expectPixels(island, pixels)
  })

  test.each<[string, Partial<LayerNode>]>([
    ['line', { ...LINE, height: 40 }],
    ['column', { x: 150, y: 90, width: 21, height: 96, writing_mode: 'vertical_columns' }],
  ])('a %s returns to its place with its old font size and text', async (_, fields) => {
    for (const text_align_vertical of ['top', 'center', 'bottom'] as const) {
      const placement = { ...fields, text_align_vertical, text_align: 'center' } as const
      const { island } = await open(recognizedText('text', '九枚如意', placement))
      const pixels = viewPixels(island)
      // Both detours end at the starting size or text, so a box that grew to one side and did not
      // shrink back the same way would show as moved glyphs.
      setFontSize(island, 50)
      setFontSize(island, 20)
      expectPixels(island, pixels)
      setText(island, '九枚如意九枚如意九枚如意')
      setText(island, '九枚如意')
      expectPixels(island, pixels)
    }
  })

  test('stays one column, which grows downward and whose width follows the font size', async () => {
    const column = { x: 150, y: 40, width: 21, height: 96, text_align: 'center' } as const
    const { island, node } = await open(
      recognizedText('text', '九枚如意', { ...column, writing_mode: 'vertical_columns' }),
    )
    // Four characters fill 96 px, so eight need about 192 in one column, while x, y and width
    // stay.
    setText(island, '九枚如意九枚如意')
    expect(node('text')).toMatchObject({ x: 150, y: 40, width: 21 })
    expect(node('text').height).toBeGreaterThan(180)
    setFontSize(island, 10)
    // Half the font size halves the width from 21 to 10.5. The centre stays at 160.5, so x becomes
    // 150 + 5.25.
    expect(node('text')).toMatchObject({ x: 155.25, width: 10.5 })
    expect(island.editor.renderer!.measureTextNode(node('text'))!.height).toBeGreaterThan(90)
  })

  test('undo and redo keep the aligned side after a composition that changes the direction', async () => {
    const { island, node } = await open(
      recognizedText('text', 'שלום שלום', { width: 40, height: 100 }),
    )
    // The shared key merges the three inputs into one undo step, so one undo returns to the Hebrew
    // text. Replacing it by left-to-right text flips the stored alignment, and undo and redo must
    // carry that along with the resize mode.
    for (const text of ['n', 'ni', '你']) setText(island, text, { coalesceKey: 'composition' })
    undoInIsland(island)
    expect(node('text')).toMatchObject({ textAlignHorizontal: 'LEFT', textAutoResize: 'NONE' })
    redoInIsland(island)
    expect(node('text')).toMatchObject({ textAlignHorizontal: 'RIGHT', textAutoResize: 'HEIGHT' })
  })

  test('a column becomes wide enough for its widest character', async () => {
    const column = { width: 21, height: 48, letter_spacing: 3, text_align: 'center' } as const
    const { island, node } = await open(
      recognizedText('text', '如意', { ...column, writing_mode: 'vertical_columns' }),
    )
    setText(island, 'a 如')
    // The column grows by 2 px, and because it is centred, 1 px of that goes to the left.
    expect(node('text')).toMatchObject({ x: 9, width: 23 })
    expect(island.editor.renderer!.measureTextNode(node('text'))!.width).toBeLessThanOrEqual(23)
  })
})

test('auto-width text still grows from its aligned side after a reopening', async () => {
  const layer = textLayer('text', '新品', { ...BOX, width: 40, height: 24, text_align: 'right' })
  const { editor, island, service } = await open(layer)
  editor.graph.updateNode('text', { textAutoResize: 'WIDTH_AND_HEIGHT' })
  await ensureSaved(island)
  const reopened = await open(service.node('text')!)
  setText(reopened.island, '新品新品新')
  // Five characters need 100 px. The right edge stays at 100 + 40 = 140, so x becomes 40.
  expect(reopened.node('text')).toMatchObject({ x: 40, width: 100, height: 24 })
  // Setting a width by hand ends the automatic width, so the saved layer must no longer carry that
  // mode, and undo must bring it back.
  setGeometry(reopened.island, 'width', 50)
  await ensureSaved(reopened.island)
  expect(reopened.service.node('text')).not.toHaveProperty('text_auto_resize')
  reopened.editor.undoAction()
  expect(reopened.node('text')).toMatchObject({ width: 100, textAutoResize: 'WIDTH_AND_HEIGHT' })
})

test('a fit during a handle drag does not revert the resize', async () => {
  const { editor, node } = await open(textLayer('text', '一二三四五', { ...BOX, height: 24 }))
  // With automatic width, a fit would widen the box to 5 × 20 = 100 px again. The dragged width of
  // 45 has to win.
  editor.graph.updateNode('text', { textAutoResize: 'WIDTH_AND_HEIGHT' })
  const release = narrowText(editor, node('text'))
  // The fit that the update scheduled runs now.
  await Promise.resolve()
  release()
  await Promise.resolve()
  expect(node('text')).toMatchObject({ width: 45, height: 72 })
})

test('start-up defers fitting until the renderer can measure', async () => {
  let frames = 0
  const screen = fakeScreen()
  const { node } = await open(recognizedText('text', '四个汉字', OVERSIZED), {
    screen,
    prepare({ editor }) {
      const { text } = editor.renderer!
      text.fontsLoaded = false
      // The fonts count as loaded from the fifth frame on, so the fitting loop has to survive four
      // frames in which nothing can be measured.
      screen.nextFrame = async () => {
        text.fontsLoaded = ++frames > 4
      }
    },
  })
  expect(frames).toBeGreaterThan(4)
  expect(node('text').fontSize).toBeCloseTo(41.8, 1)
})

test.each([
  ['a missing family', { family: 'Missing' }],
  ['a missing face', { italic: true }],
  ['a machine font that is switched off', { family: 'local-font:Missing' }],
])('text in %s is not grown by its substitute', async (_, face) => {
  const font = { ...layerFont(20), ...face }
  const { node } = await open(textLayer('text', '一\n二\n三', { height: 30, font }))
  // Three lines would need 72 px, but the box keeps its 30 px because the requested face is not
  // the one being drawn.
  expect(node('text').height).toBe(30)
})

test('a font size that the user sets cancels the pending fit', async () => {
  // The missing family holds the fit back, so it is still pending when the size is set. Switching
  // to an available family would then let it run, and size 70 must survive that.
  const font = { ...OVERSIZED.font, family: 'Missing' }
  const { island, service } = await open(recognizedText('text', '四个汉字', { ...OVERSIZED, font }))
  setFontSize(island, 70)
  applyTextStyle(island, { fontFamily: OVERSIZED.font.family }, '修改字体')
  await ensureSaved(island)
  expect(service.node('text')).toMatchObject({ text_fit: 'done', font: { size: 70 } })
})
