/*
 * Compares the editor's PSD export with ag-psd writing the same content by itself, for a grainy
 * image and for a flat background. For each document, a first export that is not timed supplies
 * the file that the baseline parses once and then writes again per sample. The timed exports run
 * in the page, where a watcher set up beforehand clocks them from one click to another. The same
 * baseline serves two comparisons: the total time and the longest task of the page.
 */
import { initializeCanvas, readPsd, writePsd } from 'ag-psd'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { layerFont } from '../../layer-editor/testing/layer-documents'
import type { LayerDocumentSeed, LayerNodeSeed } from '../../local-service/layers/seed-document'
import { openEditor } from '../layer-editor/editor-driver'
import { exportFile } from '../layer-editor/export-driver'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { compare, elapsedMs } from './compare'

const RUNS = 5
/** In levels of 255. */
const GRAIN = 4
const SIZE = { width: 2048, height: 2048 }
/**
 * Twenty rows, 100 pixels apart: the last starts at y = 1920 and ends at 2000, still inside the
 * 2048-pixel canvas.
 */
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

export async function measure(): Promise<void> {
  const running = await launchWithService()
  try {
    // ag-psd writes flat colors about three times as fast as grain; our own steps take as long.
    await measureDocument(running, 'photo', { image: grainyImage() })
    await measureDocument(running, 'flat poster', { size: SIZE })
  } finally {
    await running.close()
  }
}

async function measureDocument(
  running: ApplicationWithService,
  name: string,
  background: LayerDocumentSeed,
): Promise<void> {
  const editor = await openEditor(running, { ...background, separated: true, nodes: TEXTS })
  await editor.selectRow('无字背景')
  const bare = bareWriter((await exportFile(running.application, 'psd')).bytes)
  // Returns a sampling function for one of the two figures; every sample performs a complete
  // export of its own.
  const timeExport = (figure: 'totalMs' | 'longestTaskMs') => async () => {
    // The watcher must be listening before the export begins, because the click on the menu item
    // starts its clock.
    const watcher = await watchNextExport(editor.page)
    await exportFile(running.application, 'psd')
    return (await watcher.evaluate(({ timing }) => timing))[figure]
  }
  await compare(`PSD of a 2048² ${name} with 20 texts / ag-psd alone`, 20, RUNS, {
    ours: timeExport('totalMs'),
    bare,
  })
  await compare("The page's longest task meanwhile / ag-psd alone", 5, RUNS, {
    ours: timeExport('longestTaskMs'),
    bare,
  })
}

/** A gradient with a photograph's grain, as a data URL. */
function grainyImage(): string {
  const png = new PNG(SIZE)
  // Walks bytes, four to a pixel. The ramp stays below 200 and the grain adds less than 4, so no
  // channel is clipped at 255 and the noise survives down to the last row.
  for (let index = 0; index < png.data.length; index++) {
    const isAlpha = index % 4 === 3
    png.data[index] = isAlpha ? 255 : (index / png.data.length) * 200 + Math.random() * GRAIN
  }
  return `data:image/png;base64,${PNG.sync.write(png).toString('base64')}`
}

/** Times the writing of the same layers and pixels. */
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
  // Parsing happened above, once; the clock covers the writing alone.
  return () => elapsedMs(() => writePsd(psd, { noBackground: true, invalidateTextLayers: true }))
}

/** Measures from the click on a menu item to the click on the download link. */
function watchNextExport(page: Page) {
  // Wraps the promise in an object on purpose: a bare promise would be awaited by
  // `evaluateHandle`, and the caller could not start the export until it had ended.
  return page.evaluateHandle(() => {
    const tasks: PerformanceEntry[] = []
    const observer = new PerformanceObserver((list) => tasks.push(...list.getEntries()))
    const timing = new Promise<{ totalMs: number; longestTaskMs: number }>((resolve) => {
      let start = 0
      // Listens on the window in the capture phase, so it runs before the clicked element's own
      // handlers and the clock includes their work. A further click on a menu item restarts the
      // clock.
      const onClick = ({ target }: Event) => {
        if (target instanceof HTMLAnchorElement) {
          removeEventListener('click', onClick, true)
          observer.disconnect()
          const longestTaskMs = Math.max(0, ...tasks.map(({ duration }) => duration))
          resolve({ totalMs: performance.now() - start, longestTaskMs })
        } else if (target instanceof HTMLElement && target.role === 'menuitem') {
          start = performance.now()
          observer.observe({ type: 'longtask' })
        }
      }
      addEventListener('click', onClick, true)
    })
    return { timing }
  })
}
