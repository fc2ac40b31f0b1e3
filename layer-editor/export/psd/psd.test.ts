/*
 * Checks the PSD writer from the editor's graph down to the bytes of the file. `open` returns
 * `write`, which builds a request and writes it as the worker would, and `renderPng`, which takes
 * the separate path of the PNG export. Most pixel tests compare the two or stack the PSD's layers
 * again. The rest cover the layer tree, type layers, size limits and file names.
 */
import { randomBytes } from 'node:crypto'
import { readPsd as readPsdRecords } from 'ag-psd'
import { encode } from 'fast-png'
import { PNG } from 'pngjs'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import type { LayerNode, LayerSize } from '../../../contract/layer-document'
import { loadTestFonts } from '../../../engine/fonts/testing/test-fonts'
import { assetContentUrl } from '../../document/layer-asset-url'
import { gradientPng } from '../../testing/gradient-png'
import {
  BACKGROUND,
  layerDocument,
  layerFont,
  layerNode,
  OVERLAY_GROUP,
  recognizedText,
  TEXT_GROUP,
  textLayer,
} from '../../testing/layer-documents'
import { openIsland } from '../../testing/open-island'
import {
  composePsdLayers,
  differingShare,
  psdLayer,
  psdOutline,
  readPsd,
} from '../../testing/read-psd'
import { renderFrameImage } from '../render-frame-image'
import { buildPsdExportRequest } from './build-psd-export-request'
import { createPixelBudget } from './pixel-budget'
import { psdFileName } from './psd-file-name'
import { writePsdFile } from './write-psd-file'

// `renderPng` reaches this module, whose real version needs a worker.
vi.mock('../encode-image', () => import('../../testing/encode-image'))

const CANVAS = { width: 400, height: 300 }
/**
 * The leaf takes two UTF-16 units, so offsets after it reveal whether units or characters are
 * counted.
 */
const EMOJI_TEXT = '秋🍂日\n限定'
/**
 * Listed from the bottom up. Rotation inside rotation, fractional and negative origins,
 * transparency and a shadow make the layers' pixel bounds differ from their plain boxes.
 */
const LAYERS = [
  recognizedText('column', '柿\n柿', { x: 340, width: 30, writing_mode: 'vertical_columns' }),
  layerNode('group', 'group', { x: 60, y: 90, width: 200, height: 120, rotation: 20 }),
  layerNode('rotated', 'rectangle', {
    parent_id: 'group',
    width: 120,
    height: 50,
    rotation: 35,
    fill: '#FF000080',
    stroke: { color: '#FFFFFF', width: 4 },
  }),
  layerNode('faded', 'ellipse', {
    x: -30.5,
    y: 200.5,
    opacity: 0.4,
    locked: true,
    fill: '#000000',
  }),
  textLayer('hidden', '隐藏', { font: layerFont(60), visible: false, opacity: 0.5 }),
  textLayer('shadowed', '阴影', {
    x: 200.4,
    y: 120.6,
    width: 82,
    height: 48,
    font: layerFont(40),
    shadow: { color: '#000000CC', blur: 8, offset_x: 10, offset_y: 12 },
  }),
  textLayer('emoji', EMOJI_TEXT, { style_runs: [{ start: 3, end: 99, fill: '#FF8000' }] }),
]

beforeAll(loadTestFonts)

async function open(nodes: LayerNode[], canvas = CANVAS, image = gradientPng(canvas, 200)) {
  const opened = await openIsland(layerDocument({ nodes, canvas }), {
    renderer: true,
    assets: [[assetContentUrl('clean'), image]],
  })
  const { editor, state } = opened
  const build = () => buildPsdExportRequest(editor, state().adapter, canvas.width, canvas.height)
  const write = async () => {
    const { request, transfers } = await build()
    // Transferring detaches the buffers as posting to a worker does, and throws if the request
    // holds something that cannot be cloned.
    const reply = writePsdFile(structuredClone(request, { transfer: transfers }))
    if (!reply.ok) throw new Error(reply.error)
    return reply.buffer
  }
  const renderPng = async () => {
    const { frameId } = state().adapter
    const url = await renderFrameImage(editor, frameId, 'png', canvas.width, canvas.height)
    return PNG.sync.read(Buffer.from(url.split(',')[1]!, 'base64')).data
  }
  return { ...opened, build, write, renderPng }
}

test.each([
  { width: 301, height: 200 },
  { width: 2001, height: 1000 },
])('an untouched image of %o is copied exactly', async (canvas) => {
  // Noise has no smooth areas, so a shift by one pixel or any resampling changes nearly all of it.
  const noise = randomBytes(canvas.width * canvas.height * 4)
  // The colours of translucent pixels can be rounded when alpha is multiplied in, so an exact copy
  // needs opaque ones.
  for (let alpha = 3; alpha < noise.length; alpha += 4) noise[alpha] = 255
  const image = new Uint8Array(encode({ ...canvas, data: noise }, { zlib: { level: 0 } }))
  const { write, renderPng } = await open([], canvas, image)
  const psd = readPsd(await write())
  // The PNG export, the PSD's composite and its background layer must each match the original
  // bytes.
  const copies = [renderPng(), psd.composite(), psdLayer(psd, BACKGROUND).composite(false, false)]
  for (const copy of await Promise.all(copies)) expect(differingShare(copy, noise, 0)).toBe(0)
})

describe('a written PSD', () => {
  test('has layers that add up to its composite and to the PNG export', async () => {
    const { editor, write, renderPng } = await open(LAYERS)
    // Mirrors a rotated group that holds a rotated child, so the layer's bounds depend on the full
    // chain of transforms.
    editor.graph.updateNode('group', { flipX: true })
    const psd = readPsd(await write())

    const composite = await psd.composite()
    expect(differingShare(composite, await renderPng(), 0)).toBe(0)
    // Edges differ a little: each layer is reduced from double size before it is stacked.
    expect(differingShare(await composePsdLayers(psd), composite, 24)).toBe(0)
  })

  // The box is only 1 high, so the glyphs reach far outside it. A layer cut to its box would lose
  // them.
  const text = (content: string, fields: Partial<LayerNode> = {}) =>
    textLayer('layer', content, { x: 60, y: 90, height: 1, font: layerFont(80), ...fields })
  const stroke = { color: '#FFFFFF', width: 16 }
  test.each<[string, LayerNode, LayerSize?]>([
    ['descenders', text('gypj', { font: layerFont(150) })],
    ['italics', text('jf', { font: { ...layerFont(80), italic: true }, text_align: 'right' })],
    ['a small line height', text('秋日\n限定', { line_height: 0.7 })],
    ['an underline', text('ace', { line_height: 0.5, text_decoration: 'underline' })],
    ['a stroke', text('AWy', { stroke, line_height: 0.7 })],
    ['a rotation', text('Happy', { rotation: 100, line_height: 0.7 })],
    [
      'a rotated shadow',
      layerNode('layer', 'rectangle', {
        width: 100,
        rotation: 45,
        fill: '#FF0000',
        shadow: { color: '#000000', blur: 0, offset_x: 40, offset_y: 40 },
      }),
    ],
    [
      'a sharp corner',
      layerNode('layer', 'path', { width: 100, geometry: 'M0 0L100 50L0 100', stroke }),
    ],
    ['text on a large canvas', text('Happy 秋日', { y: 90.3 }), { width: 2001, height: 1000 }],
  ])('has a layer that holds all of %s', async (_, layer, canvas) => {
    // Cases without a third entry pass undefined, which selects the default canvas.
    const { write, renderPng } = await open([layer], canvas)
    const composed = await composePsdLayers(readPsd(await write()))
    // Pixels cropped from a layer would be missing from the stack but present in the PNG.
    expect(differingShare(composed, await renderPng(), 24)).toBe(0)
  })

  test('keeps the tree and its properties, and leaves the editor as it was', async () => {
    const { node, state, write } = await open(LAYERS)
    const file = await write()
    const psd = readPsd(file)

    expect(psdOutline(psd.children)).toEqual([
      { [OVERLAY_GROUP]: ['emoji', 'shadowed', 'hidden', 'faded', { group: ['rotated'] }] },
      { [TEXT_GROUP]: ['column'] },
      BACKGROUND,
    ])
    const { left, top, width, height } = psdLayer(psd, 'faded')
    // The origin (-30.5, 200.5) is rounded down to (-31, 200) and the far edges up to 270 and 301,
    // which gives 301 × 101. The layer is not clipped at the canvas.
    expect([left, top, width, height]).toEqual([-31, 200, 301, 101])
    const hidden = psdLayer(psd, 'hidden')
    // An opacity of 0.5 is stored in a byte: 0.5 × 255 = 127.5, rounded to 128.
    expect([hidden.isHidden, hidden.opacity]).toEqual([true, 128])
    const alphas = (await hidden.composite(false, false)).filter((_, index) => index % 4 === 3)
    // Full alpha shows that the layer was drawn although hidden, and that its opacity was not
    // baked into the pixels.
    expect(alphas).toContain(255)
    // The build resets visibility and opacity on a copy of the graph, so the editor's node keeps
    // both.
    expect(node('hidden')).toMatchObject({ visible: false, opacity: 0.5 })
    expect(state().saveState).toBe('saved')

    // The other reader reports neither locks nor blend modes.
    const options = { skipLayerImageData: true, skipCompositeImageData: true }
    // This reader lists children from the bottom up, so the overlays, first in the outline above,
    // come last. Index 1 among them is `faded`, the locked layer.
    const overlays = readPsdRecords(file, options).children?.at(-1)
    expect(overlays?.blendMode).toBe('pass through')
    expect(overlays?.children?.[1]).toMatchObject({
      blendMode: 'normal',
      protected: { all: true, transparency: true, composite: true, position: true },
      transparencyProtected: true,
    })
  })

  test('holds horizontal text as type layers whose runs cover the text', async () => {
    const { write } = await open(LAYERS)
    const psd = readPsd(await write())

    // Vertical text is stored as pixels only.
    expect(psdLayer(psd, 'column').text).toBeUndefined()
    expect(psdLayer(psd, 'shadowed').text).toBe('阴影')
    const { text, textProperties } = psdLayer(psd, 'emoji')
    expect(text).toBe(EMOJI_TEXT.replace('\n', '\r'))
    // The last run also counts the closing paragraph mark.
    expect(textProperties?.EngineDict.StyleRun).toMatchObject({ RunLengthArray: [3, 5] })
    expect(textProperties?.ResourceDict.FontSet).toContainEqual(
      expect.objectContaining({ Name: 'NotoSansSC-Regular' }),
    )
  })
})

describe('limits', () => {
  test.each([
    [30_001, 10, 'PSD 仅支持边长不超过'],
    [0, 10, 'PSD 仅支持边长不超过'],
    [30_000, 1000, 'PSD 画布像素总量过大'],
  ])('a canvas of %i × %i is rejected', (width, height, message) => {
    expect(() => createPixelBudget({ width, height })).toThrow(message)
  })

  test('the canvas counts toward the total', () => {
    // 25 million pixels are just allowed for one image. Canvas and layer together make 50 million,
    // above the total of 48.
    const size = { width: 5000, height: 5000 }
    const budget = createPixelBudget(size)
    expect(() => budget.addLayer('背景', size)).toThrow('PSD 图层像素总量过大')
  })

  test.each([
    [{ x: 0.5, width: 0 }, '图层“shape”没有可导出的内容。'],
    [{ width: 5001, height: 5000 }, '图层“shape”像素过大，请缩小该图层后重试。'],
  ])('a layer of %o ends the export', async (box, message) => {
    const { build } = await open([layerNode('shape', 'rectangle', box)])
    await expect(build()).rejects.toThrow(message)
  })
})

test.each([
  ['a/b: c', 'a-b- c.psd'],
  ['  ', 'Orvanta图层项目.psd'],
  [' 秋\t日 \u3000 海报 ', '秋-日 海报.psd'],
  ['..', 'Orvanta图层项目.psd'],
  ['. .秋.日', '秋.日.psd'],
  ['a'.repeat(90), `${'a'.repeat(80)}.psd`],
  [`${'a'.repeat(79)}🍂`, `${'a'.repeat(79)}.psd`],
  ['长'.repeat(80), `${'长'.repeat(70)}.psd`],
])('the project %j is saved as %j', (projectName, fileName) => {
  expect(psdFileName(projectName)).toBe(fileName)
})
