/*
 * Runs image and PSD exports end to end against a fake service. `open` loads a document and
 * collects the PNGs posted to the export route in `images`, while `stubWorker` and `downloadedPsd`
 * write a PSD on the test's thread and read it back. Backgrounds, shapes and text get different
 * blue values, so a test can tell from the pixels what was drawn. The order of the service's
 * requests shows whether a save came before the export.
 */
import { PNG } from 'pngjs'
import { afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { LayerDocument } from '../../contract/layer-document'
import { fontManager } from '../../engine/fonts/font-manager'
import { loadTestFonts } from '../../engine/fonts/testing/test-fonts'
import { downloadUrl } from '../../renderer/api/client/download-url'
import { getLayerHost } from '../../renderer/layer-host/layer-host'
import { assetContentUrl } from '../document/layer-asset-url'
import { localFontId } from '../fonts/local-font-id'
import { editingLocked } from '../island/gates'
import { alertText } from '../island/notice'
import { applyServerDocument } from '../island/sync/apply-server-document'
import { refreshDocument } from '../island/sync/refresh-document'
import { saveIfDirty } from '../island/sync/save-if-dirty'
import { NETWORK_FAILURE, SAVE } from '../testing/fake-service'
import { gradientPng } from '../testing/gradient-png'
import {
  BACKGROUND,
  layerDocument,
  layerFont,
  layerNode,
  OVERLAY_GROUP,
  TEXT_GROUP,
  textLayer,
} from '../testing/layer-documents'
import { fakeScreen, openIsland } from '../testing/open-island'
import {
  composePsdLayers,
  differingShare,
  psdLayer,
  psdOutline,
  readPsd,
} from '../testing/read-psd'
import { exportImage } from './export-image'
import { canExport } from './export-menu'
import { exportPsdFile } from './export-psd-file'
import type { PsdExportRequest } from './psd/worker-messages'
import { writePsdFile } from './psd/write-psd-file'
import { unreadableImageFeature } from './unreadable-images'

// The automatic mock downloads nothing but records the URL, from which `downloadedPsd` fetches the
// written file.
vi.mock('../../renderer/api/client/download-url')
// The real module starts a worker of its own, which would collide with the PSD worker stub.
vi.mock('./encode-image', () => import('../testing/encode-image'))

const EXPORT = 'POST /api/v2/layer-documents/document/exports'
const DOWNLOAD = 'DOWNLOAD /export orvanta-layer-7.png'
const CANVAS = { width: 120, height: 80 }
/**
 * The blue of the two background images, by which a test sees which one was rendered.
 */
const SOURCE_BLUE = 50
const CLEAN_BLUE = 200
/** Covers the canvas's top-left corner. */
const SHAPE = layerNode('shape', 'rectangle', { x: 0, y: 0, width: 9, height: 9, fill: '#0000FF' })

beforeAll(loadTestFonts)
// The call counts checked below hold for one test only because the mocks are cleared here.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.clearAllMocks()
})

async function open(
  document: LayerDocument = layerDocument({ nodes: [SHAPE], canvas: CANVAS }),
  photo = gradientPng(CANVAS, 0),
) {
  const opened = await openIsland(document, {
    renderer: true,
    assets: [
      [assetContentUrl('source'), gradientPng(CANVAS, SOURCE_BLUE)],
      [assetContentUrl('clean'), gradientPng(CANVAS, CLEAN_BLUE)],
      [assetContentUrl('photo'), photo],
    ],
    prepare: (island) => island.features.push(unreadableImageFeature(island)),
  })
  const { service } = opened
  const images: PNG[] = []
  // The service receives the image as a data URL, so the base64 after the comma is the whole PNG
  // file.
  service.routes.set(EXPORT, ({ data_url }: { data_url: string }) => {
    images.push(PNG.sync.read(Buffer.from(data_url.split(',')[1]!, 'base64')))
    const record = { id: '7', format: 'png', download_url: '/export', document_revision: 5 }
    // The stored document gains the record too, so the response and a later poll agree on the
    // exports.
    service.document = { ...service.document, exports: [record] }
    return { document: service.document, export: record }
  })
  return { ...opened, images }
}

/** Runs the worker's job on this thread, or fails as a worker whose script does not load. */
function stubWorker({ starts = true } = {}) {
  // Instances share this mock, so its count covers the workers of several exports in one test.
  const terminate = vi.fn()
  class InlineWorker {
    onmessage?: (event: object) => void
    onerror?: (event: object) => void
    terminate = terminate
    postMessage(request: PsdExportRequest) {
      // The reply comes synchronously, inside `postMessage`. The handlers must be set before
      // posting, or the optional call drops the reply and the export never settles.
      if (starts) this.onmessage?.({ data: writePsdFile(request) })
      else this.onerror?.(new Event('error'))
    }
  }
  vi.stubGlobal('Worker', InlineWorker)
  return { terminate }
}

async function downloadedPsd() {
  const [url] = vi.mocked(downloadUrl).mock.lastCall!
  return readPsd(await (await fetch(url)).arrayBuffer())
}

describe('image export', () => {
  test('saves first, locks editing and ignores a second start', async () => {
    const { island, editor, service, state, onNotify } = await open()
    editor.graph.updateNode('shape', { x: 5 })
    const running = exportImage(island, 'png', 'reconstructed')
    // Checked without awaiting, so the lock must be taken before the export first yields.
    expect(editingLocked(island)).toBe(true)
    // The second call starts while the first is pending. The request list below holds one save,
    // one export and one download, so the second added nothing.
    await Promise.all([running, exportImage(island, 'png', 'reconstructed')])

    expect(service.requests).toEqual([SAVE, EXPORT, DOWNLOAD])
    expect(state().currentDocument.exports).toHaveLength(1)
    expect(editingLocked(island)).toBe(false)
    expect(onNotify.mock.calls).toEqual([['已保存。', 'success']])

    // A download that resolves to false is no success: the count of notifications stays at one.
    vi.spyOn(getLayerHost()!, 'download').mockResolvedValue(false)
    await exportImage(island, 'png', 'reconstructed')
    expect(onNotify).toHaveBeenCalledOnce()
  })

  test('shows the chosen surface, then restores the view', async () => {
    const { island, images, state } = await open()
    await exportImage(island, 'png', 'source')
    await exportImage(island, 'png', 'reconstructed')

    // Pixels are four bytes in RGBA order. Index 2 is the blue of the first pixel, and the second
    // byte from the end is the blue of the last one: 120 × 80 × 4 = 38400 bytes, and 38398 % 4 is
    // 2.
    const blueAtCorners = images.map(({ data }) => [data[2], data.at(-2)])
    // The source shows its own blue at both corners, since the shape is hidden there. The
    // reconstructed surface has the shape's 255 at the top left and the clean background at the
    // bottom right.
    expect(blueAtCorners).toEqual([
      [SOURCE_BLUE, SOURCE_BLUE],
      [255, CLEAN_BLUE],
    ])
    await exportImage(island, 'png', 'source')
    // The shape was hidden only for the source image. It must be visible again, and the change
    // must not count as an unsaved edit.
    expect(island.editor.graph.getNode('shape')?.visible).toBe(true)
    expect(state().saveState).toBe('saved')
  })

  test("does not take over another window's revision from the response", async () => {
    const { island, editor, service, state } = await open()
    // The other window deletes the shape, so the service is a revision ahead when the export's
    // response brings its document back.
    service.write(service.nodes.filter(({ id }) => id !== 'shape'))
    await exportImage(island, 'png', 'reconstructed')
    editor.graph.updateNode('shape', { x: 5 })
    await saveIfDirty(island)
    // Had the export adopted the newer revision, this save would pass as up to date and overwrite
    // the other window's deletion.
    expect(state().saveState).toBe('conflict')
  })

  test("leaves another window's separation result in the response to the next poll", async () => {
    const { island, service, node } = await open()
    const found = layerNode('found', 'ellipse', { parent_id: TEXT_GROUP })
    service.write([...service.nodes, found], { stable_separation_id: 'next' })
    await exportImage(island, 'png', 'reconstructed')
    // The export's response already contained `found`. The poll must still see the separation as
    // new and add the node to the editor.
    await refreshDocument(island, true)
    expect(node('found')).toBeDefined()
  })

  test('does not start while the layers are being replaced', async () => {
    const { island, service } = await open()
    // Deliberately not awaited: the layers are still being replaced when the export is tried.
    const rebuilt = applyServerDocument(island, service.document)
    expect(canExport(island)).toBe(false)
    await Promise.all([exportImage(island, 'png', 'source'), rebuilt])
    expect(service.count(EXPORT)).toBe(0)
  })

  test.each([SAVE, EXPORT])('a failed %s is reported and nothing is downloaded', async (route) => {
    const { island, editor, service, state } = await open()
    editor.graph.updateNode('shape', { x: 5 })
    service.failNext(route)
    await exportImage(island, 'png', 'reconstructed')

    expect(alertText(island)).toContain(NETWORK_FAILURE)
    // The failed request is the last one, so a failed save prevents the export, and a failed
    // export prevents the download.
    expect(service.requests.at(-1)).toBe(route)
    // A format left here would keep `canExport` false and block later exports.
    expect(state().exportingFormat).toBeNull()
  })
})

describe('PSD export', () => {
  test('each surface gets only its own layers', async () => {
    const { terminate } = stubWorker()
    const { island } = await open()
    await exportPsdFile(island, 'source')
    // The outline runs from the top layer down, with a group as an object and a layer as its name.
    // `shape` belongs to the reconstructed surface and is missing here.
    expect(psdOutline((await downloadedPsd()).children)).toEqual([{ 原图编辑层: [] }, '原始图片'])

    await exportPsdFile(island, 'reconstructed')
    expect(psdOutline((await downloadedPsd()).children)).toEqual([
      { [OVERLAY_GROUP]: ['shape'] },
      { [TEXT_GROUP]: [] },
      BACKGROUND,
    ])
    expect(downloadUrl).toHaveBeenLastCalledWith(expect.any(String), '海报.psd')
    // Two exports, two workers, and both were ended.
    expect(terminate).toHaveBeenCalledTimes(2)
  })

  test('a document that was never separated keeps the layers drawn on its source', async () => {
    stubWorker()
    const { island } = await open(
      layerDocument({ nodes: [SHAPE], canvas: CANVAS, separated: false }),
    )
    await exportPsdFile(island, 'source')
    // In a separated document the source leaves `shape` out, as the test above shows. Here it must
    // stay.
    expect((await downloadedPsd()).layers.map(({ name }) => name)).toEqual(['shape', BACKGROUND])
  })

  test('a worker that does not start is reported and terminated', async () => {
    const { terminate } = stubWorker({ starts: false })
    const { island } = await open()
    await exportPsdFile(island, 'reconstructed')

    expect(alertText(island)).toBe('PSD 导出 Worker 启动失败。')
    expect(terminate).toHaveBeenCalledOnce()
    expect(downloadUrl).not.toHaveBeenCalled()
  })
})

test('an unapplied bitmap edit blocks both exports', async () => {
  const { island, service } = await open()
  // The flag alone blocks the export, and each format has its own message.
  island.store.setState({ hasUnappliedBitmapEdit: true })
  await exportImage(island, 'jpg', 'source')
  expect(alertText(island)).toBe('请先应用或重置当前位图编辑，再导出图片。')
  await exportPsdFile(island, 'source')
  expect(alertText(island)).toBe('请先应用或重置当前位图编辑，再导出 PSD。')
  expect(service.requests).toEqual([])
})

test.each([
  ['is no image', new TextEncoder().encode('<html>')],
  ['ends after its header', gradientPng(CANVAS, 0).slice(0, 45)],
])('an image that %s is reported, and fails the exports that would lack it', async (_, bytes) => {
  stubWorker()
  const message = '无法读取图层“photo”的图片，请更换这张图片。'
  const photo = layerNode('photo', 'image', { asset_id: 'photo', image_scale_mode: 'fit' })
  const { island, editor, service, images } = await open(
    layerDocument({ nodes: [photo], canvas: CANVAS }),
    bytes,
  )
  // The image is reported on opening, before an export is tried.
  expect(alertText(island)).toBe(message)
  await exportImage(island, 'png', 'reconstructed')
  expect([alertText(island), images.length]).toEqual([message, 0])

  // A hidden layer is not drawn in a PNG, so the same export now succeeds and clears the alert.
  editor.graph.updateNode('photo', { visible: false })
  await exportImage(island, 'png', 'reconstructed')
  expect([alertText(island), images.length]).toEqual(['', 1])
  expect(service.nodes).toContainEqual({ ...photo, visible: false })
  // A PSD also holds the pixels of hidden layers, so it still needs the unreadable image.
  await exportPsdFile(island, 'reconstructed')
  expect(alertText(island)).toBe(message)
  await exportPsdFile(island, 'source')
  // The one call is the source's PSD, which does not contain the photo. The PNG is downloaded
  // through the layer host and does not count here.
  expect(downloadUrl).toHaveBeenCalledOnce()
})

test.each([
  ['lacks its last rows', gradientPng(CANVAS, 0).slice(0, -40)],
  ['is fully transparent', new Uint8Array(PNG.sync.write(new PNG({ ...CANVAS })))],
])('an image that %s is exported as the canvas shows it', async (_, bytes) => {
  const photo = layerNode('photo', 'image', { asset_id: 'photo', image_scale_mode: 'fit' })
  const { island, images } = await open(layerDocument({ nodes: [photo], canvas: CANVAS }), bytes)
  expect(alertText(island)).toBe('')
  await exportImage(island, 'png', 'reconstructed')
  expect([alertText(island), images.length]).toEqual(['', 1])
})

describe('text whose font is not loaded yet', () => {
  async function openWithLateFont(fontFamily: string, visible: boolean, fields = {}) {
    const text = textLayer('text', 'HHH', { x: 0, y: 0, width: 120, fill: '#0000FF', ...fields })
    const opened = await open(layerDocument({ nodes: [text], canvas: CANVAS }))
    const inter = fontManager.loadedData('Inter', 'Regular')!
    // Whatever family is asked for, the loader delivers Inter's data after 100 ms, long enough for
    // an export to start without it.
    fontManager.setHostFontLoader(() => new Promise((resolve) => setTimeout(resolve, 100, inter)))
    // The font manager is shared by the tests of this file, so the loader must not outlive its
    // test.
    onTestFinished(() => fontManager.setHostFontLoader(null))
    // The family is changed after opening, so the wait for the font falls into the export and not
    // into `open`.
    opened.editor.graph.updateNode('text', { fontFamily, fontSize: 40, visible })
    return opened
  }

  test.each(['png', 'psd'] as const)(
    'is listed, and the user asked, before the %s is written with a substitute',
    async (format) => {
      stubWorker()
      const { island, images } = await openWithLateFont(localFontId('Uninstalled'), true)
      const screen = fakeScreen()
      island.screen = screen
      const writeFile = () =>
        format === 'psd'
          ? exportPsdFile(island, 'reconstructed')
          : exportImage(island, format, 'reconstructed')
      screen.confirm.mockResolvedValueOnce(false)
      await writeFile()
      // A PNG is counted when the service receives it, a PSD when its URL is downloaded.
      const writtenCount = () => images.length + vi.mocked(downloadUrl).mock.calls.length
      expect(screen.confirm).toHaveBeenCalledWith(expect.stringContaining('“HHH”（Uninstalled）'))
      // Declining writes nothing and must also release the lock, or the second attempt could not
      // start.
      expect([writtenCount(), editingLocked(island)]).toEqual([0, false])
      await writeFile()
      expect(writtenCount()).toBe(1)

      // The host loader supplies this family, so the export waits instead of asking. The two
      // questions counted below are the declined and the accepted one.
      island.editor.graph.updateNode('text', { fontFamily: `Later ${format}` })
      await writeFile()
      expect(screen.confirm).toHaveBeenCalledTimes(2)
    },
  )

  test('is in the PNG', async () => {
    const { island, images } = await openWithLateFont('Late', true)
    await exportImage(island, 'png', 'reconstructed')
    // These are the blue bytes. The clean background has a blue of 200, so 255 can come only from
    // the text.
    expect(images[0]?.data.filter((_, index) => index % 4 === 2)).toContain(255)
  })

  test('is in the PSD, even when hidden', async () => {
    stubWorker()
    const { island } = await openWithLateFont('Later', false)
    await exportPsdFile(island, 'reconstructed')
    // A hidden layer still needs its glyphs in the file. Without them its pixels would be empty,
    // and the viewer would have nothing to show.
    expect(await psdLayer(await downloadedPsd(), 'text').composite(false, false)).toContain(255)
  })

  test.each(['png', 'psd'] as const)('is fitted before the %s is drawn', async (format) => {
    stubWorker()
    const { island, images } = await openWithLateFont(`Late ${format}`, true, {
      font: { ...layerFont(40), family: 'Missing' },
      recognition: { source: 'vision' },
      text_fit: 'pending',
      width: 40,
    })
    async function exportPixels() {
      if (format === 'psd') {
        await exportPsdFile(island, 'reconstructed')
        return composePsdLayers(await downloadedPsd())
      }
      await exportImage(island, format, 'reconstructed')
      return images.at(-1)!.data
    }
    // The two exports run one after the other. If the first were drawn before the text was fitted,
    // the second would differ from it.
    expect(differingShare(await exportPixels(), await exportPixels(), 0)).toBe(0)
    // The size was 40 after opening, too large for three letters in a box 40 wide.
    expect(island.editor.graph.getNode('text')?.fontSize).toBeLessThan(20)
  })
})
