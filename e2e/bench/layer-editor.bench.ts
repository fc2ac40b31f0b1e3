/*
 * Measures how a running application opens, edits and zooms layer documents. Opening is compared
 * with a bare load of the same images, fonts and CanvasKit library, each sample starting from a
 * freshly loaded page. Editing and zooming then share one editor on a larger document of 50 texts
 * and print their figures instead of comparing them. The clocks and counters live in the page or
 * its debugging session, so the time Playwright takes to send a command stays out of most figures.
 * One application serves the whole run and is closed even when a measurement throws.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { resolve } from 'node:path'
import type initializeLibrary from 'canvaskit-wasm'
import type { Page } from 'playwright-core'
import type { FontManifest } from '../../contract/font-manifest'
import type { LayerDocument } from '../../contract/layer-document'
import type { LayerNodeSeed } from '../../local-service/layers/seed-document'
import { EditorDriver, openEditor } from '../layer-editor/editor-driver'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { compare, median } from './compare'

const OPEN_RUNS = 5
/**
 * An odd count gives the sorted samples a single middle value. It also sets the length of the
 * drag, and the click that follows the drag relies on it.
 */
const STEPS = 31
const AIM_MS = 16
/**
 * The built renderer must exist here: its wasm file is looked up by name on disk and then fetched
 * by the page.
 */
const ASSETS = resolve(import.meta.dirname, '../../app/renderer-dist/assets')

/**
 * Exists in the page alone, once `timeBareLoading` has evaluated the library's script there; this
 * line just gives it a type.
 */
declare const CanvasKitInit: typeof initializeLibrary

export async function measure(): Promise<void> {
  const running = await launchWithService()
  try {
    await measureOpening(running)
    const editor = await openEditor(running, {
      separated: true,
      size: { width: 4096, height: 4096 },
      nodes: Array.from({ length: 50 }, (_, index) => text(index)),
    })
    await measureEditing(editor)
    await measureZooming(editor)
  } finally {
    await running.close()
  }
}

/**
 * Lays the texts out in five columns. Index 12 lands at x = 100 + 2 × 790 = 1680 and y = 100 + 2 ×
 * 390 = 880, which is why `measureEditing` can grab it at (1900, 930). The last one, index 49,
 * ends at 3960 × 3706 and so stays inside the 4096² canvas.
 */
function text(index: number): LayerNodeSeed {
  return {
    id: `text-${index}`,
    type: 'text',
    text: `秋日限定礼盒 ${index}`,
    font: {
      family_id: 'noto-sans-sc',
      family: 'Noto Sans SC',
      size: 80,
      weight: 400,
      italic: false,
    },
    fill: '#FFFFFF',
    x: 100 + (index % 5) * 790,
    y: 100 + Math.floor(index / 5) * 390,
    width: 700,
    height: 96,
  }
}

async function measureOpening(running: ApplicationWithService): Promise<void> {
  const { page } = running.application
  const size = { width: 2048, height: 2048 }
  const document = await running.service.control.seedLayerDocument({ separated: true, size })
  const editor = new EditorDriver(running, document)
  // The first opening fills the host's font cache, fits the texts and checks their colors.
  await editor.open()

  // Loads the page before calling `run`, so neither side's clock includes the navigation.
  // `count()` does not wait, so the saving is skipped when no editor is on the page.
  async function onFreshPage(run: () => Promise<number>): Promise<number> {
    // `page.goto` aborts while the editor has unsaved changes.
    if (await page.locator('.layer-editor').count()) {
      await page.locator('.layer-editor[data-color-checking="false"]').waitFor()
      await editor.save()
    }
    // A full load instead of a route change: it discards the page's globals, including a CanvasKit
    // instance left by the sample before.
    await page.goto(new URL('/models', page.url()).href)
    await page.locator('.desktop-sidebar').waitFor()
    return run()
  }
  await compare(
    'Opening a separated 2048² document / its library, images and fonts',
    2,
    OPEN_RUNS,
    {
      ours: () => onFreshPage(() => page.evaluate(timeOpening, document.id)),
      bare: () => onFreshPage(() => timeBareLoading(page, document)),
    },
  )
}

/** Runs in the page. Ends when the editor is usable and its preview is drawn. */
async function timeOpening(documentId: string): Promise<number> {
  // Playwright sends this function to the page as source text, so it can use its argument and the
  // page's globals but nothing from this module.
  const start = performance.now()
  history.pushState(null, '', `/agent/layer-editor/${documentId}`)
  // `pushState` fires no event of its own, so the router has to be told about the new address.
  dispatchEvent(new PopStateEvent('popstate'))
  while (!document.querySelector('.layer-editor-host:not([inert]) [data-preview-renders]')) {
    await new Promise(requestAnimationFrame)
  }
  // A frame callback runs before its frame is painted. Waiting for one more callback lets the
  // frame that met the condition finish first.
  await new Promise(requestAnimationFrame)
  return performance.now() - start
}

async function timeBareLoading(page: Page, layerDocument: LayerDocument): Promise<number> {
  const script = readFileSync(createRequire(import.meta.url).resolve('canvaskit-wasm/full'), 'utf8')
  const wasmFile = readdirSync(ASSETS).find((name) => /^canvaskit.*\.wasm$/.test(name))
  // Leaves the initializer on `window` for the timed call below. The closing `undefined` keeps the
  // function itself from becoming the result of the evaluation. Parsing the script is not part of
  // the measured time.
  await page.evaluate(`${script}; window.CanvasKitInit = CanvasKitInit; undefined`)
  const input = { layerDocument, wasmUrl: `/assets/${wasmFile}` }
  return page.evaluate(async ({ layerDocument, wasmUrl }) => {
    const { api, fonts, media } = window.orvantaDesktop!
    const start = performance.now()
    // Not awaited here, so the library starts up while images and fonts are being read. Each
    // loader awaits this same promise when it first needs the library.
    const library = CanvasKitInit({ locateFile: () => wasmUrl })

    async function loadImage(path: string) {
      const { dataUrl } = await media.imageToDataUrl(path.replace('/api', 'orvanta://api'))
      const bytes = await (await fetch(dataUrl)).arrayBuffer()
      return (await library).MakeImageFromEncoded(bytes)
    }
    async function loadFonts() {
      const { body } = await api.request({ path: '/api/v2/layer-fonts/manifest' })
      // The regular Noto Sans SC face is loaded even for a document without texts. Nodes that have
      // no font add nothing, because `flatMap` drops the empty array.
      const used = [
        { family: 'Noto Sans SC', weight: 400 },
        ...layerDocument.document.nodes.flatMap(({ font }) => font ?? []),
      ]
      const files = (body as { data: FontManifest }).data.fonts.flatMap(({ id, family, sources }) =>
        sources
          .filter(({ weight }) =>
            used.some((font) => font.family === family && font.weight === weight),
          )
          .map(({ url, sha256, byte_length }) => ({ id, url, sha256, byteLength: byte_length })),
      )
      const faces = await Promise.all(files.map((file) => fonts.readLayerFont(file)))
      const provider = (await library).TypefaceFontProvider.Make()
      for (const face of faces) provider.registerFont(face, 'bare')
    }

    const { source_url, clean_background_url } = layerDocument
    // The background address is present because `measureOpening` seeds its document with
    // `separated: true`.
    await Promise.all([loadImage(source_url), loadImage(clean_background_url!), loadFonts()])
    return performance.now() - start
  }, input)
}

async function measureEditing(editor: EditorDriver): Promise<void> {
  const { mouse, keyboard } = editor.page
  await editor.selectRow('秋日限定礼盒 12')
  const [x, y] = await editor.toClient([1900, 930])

  await mouse.move(x, y)
  await mouse.down()
  // The steps run from 0 to 30, so the pointer goes from x + 5 to x + 35, one pixel per sample.
  await measureSteps(editor, 'Drag step', (step) => mouse.move(x + 5 + step, y))
  await mouse.up()

  // The text has moved with the pointer, so the click goes to x + 36, next to where the drag
  // ended, and not to the original point.
  await mouse.click(x + 5 + STEPS, y)
  await editor.page.locator('body > textarea').waitFor({ state: 'attached' })
  await measureSteps(editor, 'Keystroke', () => keyboard.press('a'))
  await keyboard.press('Escape')
}

/** Prints the page thread's CPU time for one input event and the frames that show it. */
async function measureSteps(
  editor: EditorDriver,
  name: string,
  step: (index: number) => Promise<void>,
): Promise<void> {
  const { page } = editor
  const session = await page.context().newCDPSession(page)
  // With `threadTicks` the durations count the thread's CPU time, not wall time, so idling until
  // the next frame adds nothing to a sample.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  async function elapsedMs(): Promise<{ script: number; total: number }> {
    const { metrics } = await session.send('Performance.getMetrics')
    // The metrics are running totals in seconds. Callers therefore subtract two readings, and the
    // factor makes them milliseconds.
    const read = (metric: string) => 1000 * metrics.find(({ name }) => name === metric)!.value
    return { script: read('ScriptDuration'), total: read('TaskDuration') }
  }
  // Adds up the counters of the previews on the page; one without a counter yet counts as 0.
  const previewRenders = () =>
    page
      .locator('.layer-preview')
      .evaluateAll((all) =>
        all.reduce((sum, { dataset }) => sum + Number(dataset.previewRenders ?? 0), 0),
      )

  const rendersBefore = await previewRenders()
  const scriptMs: number[] = []
  const totalMs: number[] = []
  for (let index = 0; index < STEPS; index++) {
    const before = await elapsedMs()
    await step(index)
    // The second reading has to wait for the frames, or the layout and paint caused by the step
    // would fall outside its sample.
    await editor.nextFrames()
    const after = await elapsedMs()
    scriptMs.push(after.script - before.script)
    totalMs.push(after.total - before.total)
  }
  await session.detach()
  const redraws = (await previewRenders()) - rendersBefore
  console.log(
    `${name} among 50 texts on 4096²: ${median(scriptMs).toFixed(1)} ms of script (aim ${AIM_MS}; ${median(totalMs).toFixed(1)} ms with layout and paint), ${redraws} preview redraws (aim 0)`,
  )
}

async function measureZooming(editor: EditorDriver): Promise<void> {
  const { page } = editor
  // The handle refers to an array that stays in the page. The observer keeps filling it during the
  // zoom, and `jsonValue` copies it out at the end.
  const blocks = await page.evaluateHandle(() => {
    const durations: number[] = []
    const observer = new PerformanceObserver((list) => {
      durations.push(...list.getEntries().map(({ duration }) => duration))
    })
    observer.observe({ type: 'longtask' })
    return durations
  })
  await page.keyboard.down('Control')
  // Zoom from the fitted view to beyond 100%, and let the zoom settle after each burst.
  for (let burst = 0; burst < 4; burst++) {
    for (let step = 0; step < 4; step++) await page.mouse.wheel(0, -100)
    await editor.nextFrames()
    // Both waits must pass before the next burst, so that the work done when a zoom settles is
    // part of what the observer sees.
    await page.locator('.live-canvas-frame[data-scaled="false"]').waitFor()
    await page.locator('.zoom-handoff').waitFor({ state: 'detached' })
  }
  await page.keyboard.up('Control')
  // The leading 0 covers a run without long tasks, where `Math.max` of nothing would be -Infinity.
  const longest = Math.max(0, ...(await blocks.jsonValue()))
  console.log(`Longest block while zooming that document: ${longest.toFixed(0)} ms (0: under 50)`)
}
