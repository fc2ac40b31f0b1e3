import { describe, expect, test } from 'vitest'
import type { LayerNode } from '../../../contract/layer-document'
import { localToPage } from '../../../engine/document/geometry/node-transform'
import type { Point } from '../../../engine/document/records/point'
import type { SceneNode } from '../../../engine/document/records/scene-node'
import type { Editor } from '../../../engine/editor/create-editor'
import { createCanvasInputController } from '../../../engine/editor/input/canvas-input-controller'
import { countDifferentPixels } from '../../../engine/render/testing/scene-fixture'
import { lateFonts } from '../../testing/late-fonts'
import { layerDocument, layerFont, recognizedText, textLayer } from '../../testing/layer-documents'
import { fakeScreen, openIsland } from '../../testing/open-island'
import { viewPixels } from '../../testing/view-pixels'
import type { Island } from '../island'
import { setGeometry } from '../properties/set-geometry'
import { setText } from '../properties/set-text'
import { ensureSaved } from '../sync/ensure-saved'
import { applyTextStyle, setFontSize } from './apply-text-style'

const BOX = { x: 100, y: 100, width: 100, height: 120 }
const OVERSIZED = { text_fit: 'pending', font: layerFont(80), width: 200, height: 60 }

async function open(layer: LayerNode, options: Parameters<typeof openIsland>[1] = {}) {
  const document = layerDocument({ nodes: [layer], canvas: { width: 400, height: 400 } })
  const opened = await openIsland(document, { renderer: true, ...options })
  opened.editor.select([layer.id])
  return opened
}

function expectPixels(island: Island, pixels: Uint8Array): void {
  expect(countDifferentPixels(viewPixels(island), pixels, 2)).toBe(0)
}

/** Drags the right handle of a 24 px high text from x = 100 to 45. Returns the release function. */
function narrowText(editor: Editor, node: SceneNode): () => void {
  const input = createCanvasInputController(editor, { keepParents: true })
  const pointer = (x: number) => {
    const page: Point = localToPage(node, editor.graph, { x, y: 12 })
    return { page, screen: page, client: page, button: 0, shiftKey: false, altKey: false }
  }
  Object.assign(editor.state, { panX: 0, panY: 0, zoom: 1 })
  input.press(pointer(100))
  input.move(pointer(45))
  return input.release
}

describe.each([
  { text_align_vertical: 'top', rotation: 90 },
  { text_align_vertical: 'center', rotation: 0 },
  { text_align_vertical: 'bottom', rotation: 30 },
])('text aligned $text_align_vertical, rotated by $rotation°', (placement) => {
  const text = (content: string, fields: Partial<LayerNode> = {}) =>
    textLayer('text', content, { ...BOX, ...placement, ...fields })

  test('a box is fitted around the glyphs after a style change, and cannot be set lower', async () => {
    const { island, editor, node } = await open(text('一\n二\n三'))
    const pixels = viewPixels(island)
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
      await fonts.arrive()
      await ensureSaved(opened.island)
      return opened
    }
    const cold = await edit()
    const warm = await edit()
    expect(cold.service.node('text')?.height).toBeGreaterThanOrEqual(72)
    expect(cold.service.node('text')?.height).toBe(warm.node('text').height)
    expectPixels(cold.island, viewPixels(warm.island))
  })

  test('a copy of recognized text has its glyphs where the original has them', async () => {
    const fields = { ...BOX, ...placement, font: layerFont(40), line_height: 1 }
    const { island, editor, node } = await open(recognizedText('text', '一二三', fields))
    const pixels = viewPixels(island)
    editor.graph.cloneTree('text', node('text').parentId!)
    editor.graph.deleteNode('text')
    expectPixels(island, pixels)
  })
})

test('a fit during a handle drag does not revert the resize', async () => {
  const { editor, node } = await open(textLayer('text', '一二三四五', { ...BOX, height: 24 }))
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
  expect(node('text').height).toBe(30)
})

test('a font size that the user sets cancels the pending fit', async () => {
  const font = { ...OVERSIZED.font, family: 'Missing' }
  const { island, service } = await open(recognizedText('text', '四个汉字', { ...OVERSIZED, font }))
  setFontSize(island, 70)
  applyTextStyle(island, { fontFamily: OVERSIZED.font.family }, '修改字体')
  await ensureSaved(island)
  expect(service.node('text')).toMatchObject({ text_fit: 'done', font: { size: 70 } })
})
