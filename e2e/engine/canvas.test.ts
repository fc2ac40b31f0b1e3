/*
 * Drives a built engine page in a real browser and checks what its canvases draw, when they draw,
 * and what fonts and image files come out. One server and browser are started before the tests and
 * shared, while every test opens its own page, which closes the one before, so the tests must run
 * one after another. Code inside page.evaluate runs in the browser and reaches the editor through
 * the global engine object. Values from the test side have to be passed in as arguments. Results
 * come back as plain data or are read from screenshot pixels.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { RED_AVIF } from '../support/red-avif'
import { type EnginePages, type Screenshot, screenshot, serveEnginePage } from './engine-page'

const RED = [255, 0, 0]
const BLUE = [0, 0, 255]
/**
 * The color seen wherever no node covers the canvas.
 */
const PAGE = [245, 245, 245]
const redFills = [
  { type: 'SOLID', color: { r: 1, g: 0, b: 0, a: 1 }, opacity: 1, visible: true } as const,
]

let pages: EnginePages
beforeAll(async () => {
  pages = await serveEnginePage()
})
// If the setup failed, pages is still undefined, and the optional call keeps that failure from
// being followed by a second one.
afterAll(() => pages?.close())

/** Red on the left, blue on the right. */
function twoColorPng(): number[] {
  const png = new PNG({ width: 64, height: 64 })
  // Columns 0 to 31 of each row are red and 32 to 63 blue; every pixel takes four bytes, the last
  // being full opacity.
  for (let pixel = 0; pixel < 64 * 64; pixel++)
    png.data.set([...(pixel % 64 < 32 ? RED : BLUE), 255], pixel * 4)
  return [...PNG.sync.write(png)]
}

/**
 * Counts the dark pixels of one column from top up to but not including bottom, judging by the red
 * channel alone. Coordinates are device pixels, so at pixel ratio 2 they are twice the document's.
 */
function inkedRows({ colorAt }: Screenshot, x: number, top: number, bottom: number): number {
  let rows = 0
  for (let y = top; y < bottom; y++) if (colorAt(x, y)[0]! < 100) rows++
  return rows
}

test('draws an image and late Chinese text at pixel ratio 2, also after a resize', async () => {
  const page = await pages.open({ deviceScaleFactor: 2, viewport: { width: 400, height: 300 } })
  await page.evaluate(async (bytes) => {
    const fill = {
      ...engine.solidFill({ r: 0, g: 0, b: 0, a: 1 }),
      imageHash: engine.addImage(bytes),
    }
    // The image begins at 350 in a window 400 wide, so its right part only comes into view through
    // the later resize.
    engine.add('RECTANGLE', { x: 350, y: 10, fills: [{ ...fill, type: 'IMAGE' }] })
    engine.add('TEXT', { text: '一', fontSize: 100, y: 120, width: 200, height: 160 })
    await engine.drawn()
    await engine.loadChineseFont()
  }, twoColorPng())
  await page.setViewportSize({ width: 500, height: 320 })
  // 500 CSS pixels at ratio 2 make 1000 canvas pixels; a screenshot taken earlier could still show
  // the old size.
  await page.waitForFunction(() => engine.canvas.width === 1000)

  const shot = await screenshot(page)
  // The image spans 350 to 450, which is 700 to 899 in device pixels. So 699 and 900 lie just
  // outside it, and 700 and 899 are its outermost columns.
  expect([699, 700, 899, 900].map((x) => shot.colorAt(x, 100))).toEqual([PAGE, RED, BLUE, PAGE])
  // The character is one horizontal bar; a missing-glyph box would ink more rows in either column.
  for (const x of [30, 170]) expect(inkedRows(shot, x, 240, 560)).toBeOneOf([15, 16, 17, 18])
})

test('fifty render requests draw each canvas once, and none while the editor is loading', async () => {
  const page = await pages.open()
  const draws = await page.evaluate(async () => {
    const { editor } = engine
    await engine.mount(editor, { layer: 'scene' })
    // Draws caused by the mount itself have to be over before counting starts, or they would be
    // added to the first result.
    await new Promise((resolve) => setTimeout(resolve)).then(engine.drawn).then(engine.drawn)
    const counts = editor.canvasRenderers.map(() => 0)
    editor.canvasRenderers.forEach((renderer, index) => {
      const render = renderer.render.bind(renderer)
      // The wrapper counts and then calls the bound original, so drawing goes on as usual.
      renderer.render = (...args) => {
        counts[index]!++
        return render(...args)
      }
    })
    // Returns a copy of the running totals, which are not reset between steps; without the copy
    // all three results would be the same array.
    const after = async (act: () => void) => {
      act()
      await engine.drawn()
      return [...counts]
    }
    return [
      await after(() => Array.from({ length: 50 }, editor.requestRender)),
      await after(() => {
        editor.state.loading = true
        editor.requestRender()
      }),
      await after(() => {
        // No render is requested here, yet both totals are expected to rise from 1 to 2: the end
        // of loading must trigger the draw by itself.
        editor.state.loading = false
      }),
    ]
  })
  expect(draws).toEqual([
    [1, 1],
    [1, 1],
    [2, 2],
  ])
})

test('twenty mounts leave another canvas alive and no renderer behind', async () => {
  const page = await pages.open()
  const rendererCount = await page.evaluate(async (fills) => {
    for (let count = 0; count < 20; count++) {
      const view = await engine.mount(engine.editor, {}, { width: 20, height: 20 })
      view.unmount()
    }
    // Added after the last unmount, so the red pixel below proves that the page's own canvas still
    // draws.
    engine.add('RECTANGLE', { fills })
    return engine.editor.canvasRenderers.length
  }, redFills)
  expect(rendererCount).toBe(1)
  expect((await screenshot(page)).colorAt(50, 50)).toEqual(RED)
})

test('a scene canvas of a display-p3 document keeps its colors and sharpens after a zoom', async () => {
  const page = await pages.open({ viewport: { width: 300, height: 200 } })
  const canvas = await page.evaluateHandle(async (fills) => {
    const editor = engine.newEditor('display-p3')
    editor.graph.createNode('RECTANGLE', editor.state.currentPageId, {
      width: 10,
      height: 10,
      fills,
    })
    const view = await engine.mount(editor, { layer: 'scene' })
    await engine.drawn()
    // At zoom 10 the rectangle, 10 wide, covers columns 0 to 99. A merely enlarged old picture
    // would blur the step between columns 99 and 100.
    editor.state.zoom = 10
    editor.requestRepaint()
    return view.canvas
  }, redFills)
  // Pixels are read through an sRGB canvas: headless screenshots don't convert color spaces.
  const edge = () =>
    canvas.evaluate((source) => {
      const context = document.createElement('canvas').getContext('2d')!
      context.drawImage(source, 0, 0)
      return [...context.getImageData(99, 50, 2, 1).data]
    })
  // Polled because the sharp picture may arrive some frames after the zoom. A precision of -1
  // accepts differences below 5 per channel.
  await expect
    .poll(edge)
    .toEqual([...RED, 255, ...PAGE, 255].map((value) => expect.closeTo(value, -1)))
})

test('a canvas without WebGL reports an error and registers no renderer', async () => {
  const page = await pages.open()
  await page.evaluate(() => {
    // Replaced only once the page is open, so its first canvas already has its context and stays
    // the one registered renderer.
    HTMLCanvasElement.prototype.getContext = () => null
    // The mount is not awaited, because this canvas never becomes ready.
    void engine.mount(engine.editor)
  })
  await page.waitForSelector('canvas[data-surface-error="webgl"]:not([data-ready])')
  expect(await page.evaluate(() => engine.editor.canvasRenderers.length)).toBe(1)
})

test('rulers disappear when the window gets narrower than 768 px', async () => {
  const page = await pages.open({ viewport: { width: 768, height: 200 } }, '?tools')
  const hasRulers = () => page.evaluate(() => engine.editor.renderer?.showRulers)
  expect(await hasRulers()).toBe(true)
  // 767 is the first whole width below the limit, and the page was opened exactly on it.
  await page.setViewportSize({ width: 767, height: 200 })
  await expect.poll(hasRulers).toBe(false)
})

test('a face is added to document.fonts only on request, once, and is usable immediately', async () => {
  const page = await pages.open()
  const result = await page.evaluate(async () => {
    const { fontManager } = engine
    // Registers Inter's data under a family name the browser cannot know, so text set in it
    // depends on the face added below.
    fontManager.markLoaded('Late', 'Regular', (await fontManager.loadFont('Inter'))!)
    const before = document.fonts.size
    fontManager.addToDocumentFonts('Late')
    fontManager.addToDocumentFonts('Late')
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    context.font = '100px Late, monospace'
    // In the monospace fallback both letters would be equally wide. Nothing is awaited after
    // adding the face, so a difference shows that it is usable at once.
    const isProportional = context.measureText('i').width < context.measureText('W').width
    return [before, document.fonts.size, isProportional]
  })
  expect(result).toEqual([0, 1, true])
})

test('exports JPEG and WebP', async () => {
  const page = await pages.open()
  const decoded = await page.evaluate(async (fills) => {
    const { renderer, graph, state } = engine.editor
    const id = engine.add('RECTANGLE', { width: 30, height: 20, fills })
    const { graphicsLibrary, encodeRasterFallback } = renderer!
    // Each format is encoded twice: the rectangle of 30 × 20 at scale 2, giving 60 × 40, and 8 raw
    // pixels of four bytes as an image of 4 × 2.
    const files = (['JPG', 'WEBP'] as const).flatMap((format) => [
      engine.exportRaster(graphicsLibrary, renderer!, graph, state.currentPageId, [id], {
        scale: 2,
        format,
      }),
      encodeRasterFallback(new Uint8Array(8 * 4), 4, 2, format, 90),
    ])
    return Promise.all(
      files.map(async (bytes) => {
        // Decoding rejects on invalid data, so the test also fails if a file has the right first
        // byte but is broken.
        const { width, height } = await createImageBitmap(new Blob([bytes!.slice()]))
        return [bytes![0], width, height]
      }),
    )
  }, redFills)
  const [jpeg, webp] = [0xff, 'R'.charCodeAt(0)]
  expect(decoded).toEqual([
    [jpeg, 60, 40],
    [jpeg, 4, 2],
    [webp, 60, 40],
    [webp, 4, 2],
  ])
})

test('an AVIF file, which only the browser decodes, is placed and drawn', async () => {
  const page = await pages.open()
  const placed = await page.evaluate(async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    const type = 'image/avif'
    // The second file is cut after 40 bytes and cannot be decoded. It must be left out without
    // keeping the first from being placed.
    const files = [
      new File([bytes], 'red.avif', { type }),
      new File([bytes.slice(0, 40)], 'truncated.avif', { type }),
    ]
    await engine.editor.placeFiles(files, 300, 300)
    return engine.editor.getSelectedNodes().map(({ name, width, height }) => [name, width, height])
  }, RED_AVIF)
  expect(placed).toEqual([['red', 16, 8]])
  await page.evaluate(() => engine.editor.clearSelection())
  const color = (await screenshot(page)).colorAt(300, 300)
  expect(color).toEqual([255, 0, 0].map((channel) => expect.closeTo(channel, -1)))
})
