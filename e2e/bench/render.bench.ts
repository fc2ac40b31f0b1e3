/*
 * Times the engine's renderer on a test page against direct CanvasKit calls that produce a
 * comparable picture. Each scenario fills a page of its own and returns a pair of functions that
 * stay in the page; `run` triggers them by name and stops the clock after a pixel has been read
 * back. Rectangles and texts share the frame functions from `frames`, while the export scenario
 * brings its own pair. The last comparison differs: it sets the renderer against itself on two
 * image sizes, with a new page per sample.
 */
import type { Canvas } from 'canvaskit-wasm'
import type { JSHandle, Page } from 'playwright-core'
import { serveEnginePage } from '../engine/engine-page'
import { compare } from './compare'

const RUNS = 31
const EXPORT_RUNS = 7
const LARGE_IMAGE_RUNS = 3

/** Runs in the page: each function does the work once. */
interface Work {
  ours(): void
  bare(): void
}

export async function measure(): Promise<void> {
  const pages = await serveEnginePage()
  // Sets a scenario up once and reuses its page for all samples of both sides, so setup costs stay
  // out of the timings.
  const run = async (
    name: string,
    aim: number,
    runs: number,
    setUp: (page: Page) => Promise<JSHandle<Work>>,
  ) => {
    const work = await setUp(await pages.open({ viewport: { width: 1440, height: 900 } }))
    // The function to call is passed by name, because the functions themselves cannot leave the
    // page.
    const time = (side: keyof Work) =>
      work.evaluate((functions, key) => {
        const start = performance.now()
        functions[key]()
        // Reading a pixel waits for the GPU.
        const gl = engine.canvas.getContext('webgl2')!
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
        return performance.now() - start
      }, side)
    await compare(name, aim, runs, { ours: () => time('ours'), bare: () => time('bare') })
  }
  try {
    await run('Pan of 10,000 rectangles / one flat picture', 1.15, RUNS, (page) =>
      rectangles(page, 'pan'),
    )
    await run('Frame after one edit among them / direct calls', 2, RUNS, (page) =>
      rectangles(page, 'edit'),
    )
    // The baseline only draws paragraphs, without walking the scene to find them.
    await run('Drag frame among 200 texts / kept paragraphs', 1.5, RUNS, texts)
    await run('Export of a 1024² image / draw, reduce, encode', 1.15, EXPORT_RUNS, imageExport)
    // Opens a page per sample, but the result is the frame time that `dragStepMs` takes inside it;
    // building the image is not counted.
    const timeDragOver = async (imageSize: number) => dragStepMs(await pages.open(), imageSize)
    await compare('Drag step over an 8192² image / over a 4096² one', 3, LARGE_IMAGE_RUNS, {
      ours: () => timeDragOver(8192),
      bare: () => timeDragOver(4096),
    })
  } finally {
    await pages.close()
  }
}

/** Sets up drawing on the test page's canvas, through the renderer and with bare library calls. */
function frames(page: Page) {
  // Returns a handle, not a value: the functions close over the page's renderer, and the scenarios
  // reach them by calling `evaluateHandle` on it.
  return page.evaluateHandle(() => {
    const { editor, canvas: element } = engine
    const renderer = editor.renderer!
    // Keeps the scheduler from drawing between the timed frames.
    editor.state.loading = true
    return {
      library: renderer.graphicsLibrary,
      ours: () =>
        renderer.renderFromEditorState(
          editor.state,
          editor.graph,
          null,
          element.width,
          element.height,
          false,
        ),
      // Follows the same outline as a renderer frame: clear, shift by the current pan, draw,
      // flush. Just `panX` is applied, since the pan scenario moves sideways.
      bare(draw: (canvas: Canvas) => void) {
        const canvas = renderer.surface.getCanvas()
        canvas.clear(renderer.graphicsLibrary.WHITE)
        canvas.save()
        canvas.translate(editor.state.panX, 0)
        draw(canvas)
        canvas.restore()
        renderer.surface.flush()
      },
    }
  })
}

async function rectangles(page: Page, action: 'pan' | 'edit'): Promise<JSHandle<Work>> {
  return (await frames(page)).evaluateHandle(({ library, ours, bare }, action) => {
    const { graph, state } = engine.editor
    // 125 columns and 80 rows at a pitch of 11 pixels. The last box ends at 1373 × 878, so the
    // grid starts out fully inside the 1440 × 900 view and nothing can be skipped as off screen.
    const boxes = Array.from({ length: 10_000 }, (_, index) => ({
      x: (index % 125) * 11,
      y: Math.floor(index / 125) * 11,
      color: { r: (index % 7) / 7, g: (index % 11) / 11, b: 0.5, a: 1 },
    }))
    const ids = boxes.map(({ x, y, color }) =>
      engine.add('RECTANGLE', { x, y, width: 9, height: 9, fills: [engine.solidFill(color)] }),
    )
    const paint = new library.Paint()
    paint.setAntiAlias(true)
    const drawBoxes = (canvas: Canvas) => {
      for (const { x, y, color } of boxes) {
        paint.setColorComponents(color.r, color.g, color.b, 1)
        canvas.drawRect4f(x, y, x + 9, y + 9, paint)
      }
    }
    // Records the boxes once. The pan baseline replays this picture, whereas the edit baseline
    // issues all 10,000 calls again in each frame.
    const recorder = new library.PictureRecorder()
    drawBoxes(recorder.beginRecording([0, 0, 1440, 900]))
    const picture = recorder.finishRecordingAsPicture()
    let step = 0
    return {
      ours() {
        // `step` grows with each call, so every frame has a real change to show. Panning leaves
        // the nodes alone; editing changes a single rectangle.
        if (action === 'pan') state.panX = ++step
        else graph.updateNode(ids[0]!, { x: ++step })
        // Calls the frame function taken from `frames`, not this method: a method's name is not a
        // variable inside its own body.
        ours()
      },
      bare: () => bare(action === 'pan' ? (canvas) => canvas.drawPicture(picture) : drawBoxes),
    }
  }, action)
}

async function texts(page: Page): Promise<JSHandle<Work>> {
  return (await frames(page)).evaluateHandle(({ ours, bare }) => {
    const { graph, renderer } = engine.editor
    const nodes = Array.from({ length: 200 }, (_, index) => {
      const place = {
        x: (index % 10) * 140,
        y: Math.floor(index / 10) * 44,
        width: 130,
        height: 40,
      }
      const id = engine.add('TEXT', {
        ...place,
        text: `Summer sale, item ${index} of many`,
        textAutoResize: 'HEIGHT',
      })
      return graph.getNode(id)!
    })
    // Built before the clock starts and kept, so the baseline pays for drawing the paragraphs and
    // not for shaping them.
    const paragraphs = nodes.map((node) => renderer!.buildParagraph(node))
    let step = 0
    // One frame outside the clock, so that the first sample does not carry the cost of drawing
    // these texts for the first time.
    ours()
    return {
      ours() {
        graph.updateNodePositionPreview(nodes[0]!.id, ++step, 0)
        ours()
      },
      bare: () =>
        bare((canvas) => {
          for (const [index, { x, y }] of nodes.entries())
            canvas.drawParagraph(paragraphs[index]!, x, y)
        }),
    }
  })
}

function imageExport(page: Page): Promise<JSHandle<Work>> {
  return page.evaluateHandle(async () => {
    const size = 1024
    const context = new OffscreenCanvas(size, size).getContext('2d')!
    const gradient = context.createConicGradient(0, size / 2, size / 2)
    // Places the three colors at 0, 0.5 and 1 of the turn.
    for (const [index, color] of ['red', 'lime', 'blue'].entries())
      gradient.addColorStop(index / 2, color)
    context.fillStyle = gradient
    context.fillRect(0, 0, size, size)
    const bytes = new Uint8Array(await (await context.canvas.convertToBlob()).arrayBuffer())

    const { graph, renderer, state } = engine.editor
    const library = renderer!.graphicsLibrary
    // Keeps scheduled drawing out of the samples, as in `frames`, which this scenario does not
    // use.
    state.loading = true
    // The solid fill supplies the common fields of a paint; its type is overwritten with `IMAGE`
    // when the rectangle is added.
    const fill = {
      ...engine.solidFill({ r: 0, g: 0, b: 0, a: 1 }),
      imageHash: engine.addImage(bytes),
    }
    const id = engine.add('RECTANGLE', {
      width: size,
      height: size,
      fills: [{ ...fill, type: 'IMAGE' }],
    })
    const image = library.MakeImageFromEncoded(bytes)!
    const resample = (source: typeof image, to: number) => {
      const surface = library.MakeSurface(to, to)!
      const from = [0, 0, source.width(), source.height()]
      surface
        .getCanvas()
        .drawImageRectOptions(
          source,
          from,
          [0, 0, to, to],
          library.FilterMode.Linear,
          library.MipmapMode.None,
        )
      // The snapshot has to be taken before the surface it comes from is disposed of.
      const snapshot = surface.makeImageSnapshot()
      surface.dispose()
      return snapshot
    }
    return {
      ours: () =>
        engine.exportRaster(library, renderer!, graph, state.currentPageId, [id], {
          scale: 1,
          format: 'PNG',
        }),
      bare() {
        // Draws at 2048 pixels, reduces that to 1024 and encodes the result: the three steps named
        // in the comparison.
        const large = resample(image, 2 * size)
        const reduced = resample(large, size)
        reduced.encodeToBytes()
        // Objects in wasm memory are not freed by JavaScript's garbage collector, so each run must
        // delete its own images.
        large.delete()
        reduced.delete()
      },
    }
  })
}

/** Places an image with a shape on it, and times how long a frame takes while the shape moves. */
async function dragStepMs(page: Page, imageSize: number): Promise<number> {
  await page.evaluate(async (size) => {
    const context = new OffscreenCanvas(size, size).getContext('2d')!
    context.fillStyle = 'teal'
    context.fillRect(0, 0, size, size)
    const bytes = new Uint8Array(await (await context.canvas.convertToBlob()).arrayBuffer())
    const fill = {
      ...engine.solidFill({ r: 0, g: 0, b: 0, a: 1 }),
      imageHash: engine.addImage(bytes),
    }
    engine.add('RECTANGLE', { width: size, height: size, fills: [{ ...fill, type: 'IMAGE' }] })
    // The fixed id lets the later call into the page find this shape again.
    engine.add('RECTANGLE', { id: 'dragged', width: 500, height: 500 })
    engine.editor.zoomToFit()
    await engine.drawn()
    await engine.drawn()
  }, imageSize)
  // Comes after the waits for drawing, because `frames` stops the scheduler from drawing.
  const work = await frames(page)
  return work.evaluate(({ ours }) => {
    const gl = engine.canvas.getContext('webgl2')!
    const times = Array.from({ length: 5 }, (_, step) => {
      // Moves the shape by 100 pixels per step, before the clock starts: the sample covers the
      // frame and the wait for the GPU.
      engine.editor.graph.updateNodePositionPreview('dragged', 100 * step, 0)
      const start = performance.now()
      ours()
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
      return performance.now() - start
    })
    // The middle of five sorted times, so one slow frame does not decide the sample. The
    // comparator is needed because `sort` orders numbers as strings by default.
    return times.sort((a, b) => a - b)[2]!
  })
}
