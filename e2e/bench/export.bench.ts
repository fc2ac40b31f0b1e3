import { initializeCanvas, readPsd, writePsd } from 'ag-psd'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import type { LayerSize } from '../../contract/layer-document'
import { layerFont } from '../../layer-editor/testing/layer-documents'
import type { LayerDocumentSeed, LayerNodeSeed } from '../../local-service/layers/seed-document'
import { openEditor } from '../layer-editor/editor-driver'
import { exportFile } from '../layer-editor/export-driver'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type BenchPair, compare, elapsedMs } from './compare'

const RUNS = 5
/** The amplitude of the noise, in 8-bit color levels. */
const GRAIN = 4
const PSD_SIZE = { width: 2048, height: 2048 }
const IMAGE_SIZE = { width: 4096, height: 4096 }
const TEXTS = Array.from(
  { length: 20 },
  (_, index): LayerNodeSeed => ({
    id: `text-${index}`,
    type: 'text',
    text: `第 ${index + 1} 行：秋日限定礼盒`,
    font: layerFont(64),
    fill: '#FFFFFF',
    x: 100,
    y: 20 + 100 * index,
    width: 800,
    height: 80,
  }),
)

/** The target ratios to the baseline, for the whole export and for the page's longest task. */
interface Aims {
  total: number | null
  task: number | null
}

export async function measure(): Promise<void> {
  const running = await launchWithService()
  // Opening and uploading a 4096² image is slow on a busy machine.
  running.application.page.setDefaultTimeout(120_000)
  try {
    await measureImages(running)
    await measurePsd(running, 'photo', { image: grainyImage(PSD_SIZE) }, { total: 20, task: 5 })
    // This case has no target ratios: our steps take as long as for the photo, but the baseline,
    // ag-psd, writes flat colors much faster.
    await measurePsd(running, 'flat poster', { size: PSD_SIZE }, { total: null, task: null })
  } finally {
    await running.close()
  }
}

async function measureImages(running: ApplicationWithService): Promise<void> {
  await openWithTexts(running, { image: grainyImage(IMAGE_SIZE) })
  const bare = await bareEncoder(running)
  for (const [format, aim] of [
    ['png', 3],
    ['jpg', 2],
  ] as const) {
    const name = `${format.toUpperCase()} of a 4096² photo with 20 texts`
    const aims = { total: aim, task: 1 }
    await compareExport(running, format, name, "the browser's PNG encoder", aims, bare)
  }
}

async function measurePsd(
  running: ApplicationWithService,
  subject: string,
  background: LayerDocumentSeed,
  aims: Aims,
): Promise<void> {
  await openWithTexts(running, background)
  const bare = bareWriter((await exportFile(running.application, 'psd')).bytes)
  const name = `PSD of a 2048² ${subject} with 20 texts`
  await compareExport(running, 'psd', name, 'ag-psd alone', aims, bare)
}

async function openWithTexts(running: ApplicationWithService, background: LayerDocumentSeed) {
  const editor = await openEditor(running, { ...background, separated: true, nodes: TEXTS })
  await editor.selectRow('无字背景')
  return editor
}

async function compareExport(
  { application }: ApplicationWithService,
  format: Parameters<typeof exportFile>[1],
  name: string,
  bareName: string,
  aims: Aims,
  bare: BenchPair['bare'],
): Promise<void> {
  const timeExport = (figure: 'totalMs' | 'longestTaskMs') => async () => {
    const watcher = await watchNextExport(application.page)
    await exportFile(application, format)
    const timing = await watcher.evaluate(({ timing }) => timing)
    await watcher.dispose()
    return timing[figure]
  }
  await compare(`${name} / ${bareName}`, aims.total, RUNS, { ours: timeExport('totalMs'), bare })
  await compare(`The page's longest task meanwhile / ${bareName}`, aims.task, RUNS, {
    ours: timeExport('longestTaskMs'),
    bare,
  })
}

/** A gradient with a photograph's grain, as a data URL. */
function grainyImage(size: LayerSize): string {
  const png = new PNG(size)
  for (let index = 0; index < png.data.length; index++) {
    const isAlpha = index % 4 === 3
    png.data[index] = isAlpha ? 255 : (index / png.data.length) * 200 + Math.random() * GRAIN
  }
  return `data:image/png;base64,${PNG.sync.write(png).toString('base64')}`
}

/** Times the encoding of an export's pixels, in the page: Playwright is slow to transfer them. */
async function bareEncoder({ application }: ApplicationWithService): Promise<BenchPair['bare']> {
  const watcher = await watchNextExport(application.page)
  await exportFile(application, 'png')
  const canvas = await watcher.evaluateHandle(async ({ sent }) => {
    const start = sent.message.indexOf('data:image/')
    const src = sent.message.slice(start, sent.message.indexOf('"', start))
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const canvas = new OffscreenCanvas(image.width, image.height)
    canvas.getContext('2d', { willReadFrequently: true })!.drawImage(image, 0, 0)
    return canvas
  })
  return () =>
    canvas.evaluate(async (pixels) => {
      const start = performance.now()
      await pixels.convertToBlob()
      return performance.now() - start
    })
}

/** Times ag-psd alone as it writes the file's layers and pixels. */
function bareWriter(file: Buffer): () => number {
  // Node has no canvas; reading needs only the pixel buffers.
  initializeCanvas(
    () => {
      throw new Error('Unexpected use of a canvas')
    },
    (width, height) => {
      return { width, height, data: new Uint8ClampedArray(width * height * 4), colorSpace: 'srgb' }
    },
  )
  const psd = readPsd(file, { useImageData: true, skipThumbnail: true })
  return () => elapsedMs(() => writePsd(psd, { noBackground: true, invalidateTextLayers: true }))
}

/**
 * Measures from the click on a menu item until the file leaves the page: a PSD by the click on its
 * download link, an image as a data URL on the bridge's socket.
 */
function watchNextExport(page: Page) {
  return page.evaluateHandle(() => {
    const tasks: PerformanceEntry[] = []
    const observer = new PerformanceObserver((list) => tasks.push(...list.getEntries()))
    const sent = { message: '' }
    const { send } = WebSocket.prototype
    // DevTools copies each text message to Playwright, which makes sending an image 1.6 times as
    // slow. It does not copy a Blob, and encoding one takes as long as sending the text alone.
    const binaryFrame = (message: string) => {
      const envelope = `{"message":${message},"attachments":[]}`
      const length = new DataView(new ArrayBuffer(4))
      length.setUint32(0, envelope.length)
      return new Blob([length, envelope])
    }
    const timing = new Promise<{ totalMs: number; longestTaskMs: number }>((resolve) => {
      let start = 0
      const finish = () => {
        const totalMs = performance.now() - start
        removeEventListener('click', onClick, true)
        WebSocket.prototype.send = send
        // The running task is reported only when it has ended.
        setTimeout(() => {
          tasks.push(...observer.takeRecords())
          observer.disconnect()
          resolve({ totalMs, longestTaskMs: Math.max(0, ...tasks.map(({ duration }) => duration)) })
        })
      }
      const onClick = ({ target }: Event) => {
        if (target instanceof HTMLAnchorElement) finish()
        else if (target instanceof HTMLElement && target.role === 'menuitem') {
          start = performance.now()
          observer.observe({ type: 'longtask' })
        }
      }
      addEventListener('click', onClick, true)
      WebSocket.prototype.send = function (message) {
        if (typeof message === 'string' && message.includes('data:image/')) {
          sent.message = message
          finish()
          send.call(this, binaryFrame(message))
        } else send.call(this, message)
      }
    })
    return { timing, sent }
  })
}
