/*
 * Drives the canvas with real mouse, wheel and touch input and with synthetic events, then checks
 * node fields, view state, undo steps and screenshot pixels. The tests share one server, but each
 * opens its own page and so starts with an empty undo stack. Input may take effect only on a later
 * frame, so the view is read after a wait or by polling. At the start zoom is 1 and pan is 0, so
 * document and window coordinates are the same.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type EnginePages, screenshot, serveEnginePage } from './engine-page'

const RED = [255, 0, 0]
/**
 * The empty canvas; a pixel of this color shows that no shape covers the point.
 */
const PAGE = [245, 245, 245]
const DRAWN_GRAY = [212, 212, 212]
const HANDLE = [255, 255, 255]

type XY = readonly [x: number, y: number]

let pages: EnginePages
beforeAll(async () => {
  pages = await serveEnginePage()
})
// If the server failed to start, `pages` is unset, and the optional call keeps that first error
// visible.
afterAll(() => pages?.close())

/** A page with a red 100 × 60 rectangle "red" at (100, 100). */
async function openWithRectangle(options?: Parameters<EnginePages['open']>[0]): Promise<Page> {
  const page = await pages.open(options)
  await page.evaluate(() => {
    const fills = [engine.solidFill({ r: 1, g: 0, b: 0, a: 1 })]
    engine.add('RECTANGLE', { id: 'red', x: 100, y: 100, width: 100, height: 60, fills })
  })
  return page
}

/**
 * Leaves the left button down, so the caller can inspect or interrupt the drag and must release
 * it. The three steps give the editor intermediate moves, as a hand would.
 */
async function dragWithoutRelease({ mouse }: Page, from: XY, to: XY) {
  await mouse.move(...from)
  await mouse.down()
  await mouse.move(...to, { steps: 3 })
}

const redNode = (page: Page) => page.evaluate(() => engine.editor.getNode('red'))
const viewport = (page: Page) =>
  page.evaluate(async () => {
    // Pan and zoom may be applied on an animation frame, so the state is read only after two of
    // them.
    await engine.drawn()
    const { zoom, panX, panY } = engine.editor.state
    return { zoom, panX, panY }
  })

test('move, resize and rotate show during the drag, and each is one undo step', async () => {
  const page = await openWithRectangle()
  // The click selects the rectangle, which makes its handles appear; the one at its bottom-right
  // corner is at (200, 160).
  await page.mouse.click(150, 130)
  expect((await screenshot(page)).colorAt(200, 160)).toEqual(HANDLE)
  await page.mouse.move(200, 160)
  await expect
    .poll(() => page.evaluate(() => engine.canvas.style.cursor))
    .toContain('image/svg+xml')

  // Each `covered` point lies inside the changed rectangle but outside the original, so its color
  // tells the two apart. For the rotation, the pointer goes from straight above the center (150,
  // 130) to straight right of it, a turn of 90°. The rectangle then spans x 120 to 180 and y 80 to
  // 180, which includes (140, 90).
  const gestures = [
    { from: [150, 130], to: [350, 330], node: { x: 300, y: 300 }, covered: [350, 330] },
    { from: [200, 160], to: [300, 260], node: { width: 200, height: 160 }, covered: [280, 240] },
    { from: [150, 76], to: [300, 130], node: { rotation: 90 }, covered: [140, 90] },
  ] as const
  for (const {
    from,
    to,
    node,
    covered: [x, y],
  } of gestures) {
    await dragWithoutRelease(page, from, to)
    // The button is still down here, so red proves that the change is drawn before it is
    // committed.
    expect((await screenshot(page)).colorAt(x, y)).toEqual(RED)
    await page.mouse.up()
    expect(await redNode(page)).toMatchObject(node)
    expect((await screenshot(page)).colorAt(x, y)).toEqual(RED)

    await page.evaluate(() => engine.editor.undoAction())
    expect(await redNode(page)).toMatchObject({ x: 100, y: 100, width: 100, rotation: 0 })
    expect((await screenshot(page)).colorAt(x, y)).toEqual(PAGE)
    // Each gesture starts from an empty undo stack, so a single undo must empty it again.
    expect(await page.evaluate(() => engine.editor.undo.canUndo)).toBe(false)
  }
})

test('the right button neither draws nor ends a drag of the left one', async () => {
  const page = await openWithRectangle()
  const undoCount = () => page.evaluate(() => engine.editor.undo.undoStack.length)
  await page.mouse.move(150, 130)
  await page.mouse.down({ button: 'right' })
  await page.mouse.move(250, 230)
  await page.mouse.up({ button: 'right' })
  expect(await undoCount()).toBe(0)

  // The right click comes halfway through the drag. The left drag goes on to 250, which is 100
  // from its start, so x becomes 200; had the right button ended it, x would be 150.
  await dragWithoutRelease(page, [150, 130], [200, 130])
  await page.mouse.click(200, 130, { button: 'right' })
  await page.mouse.move(250, 130)
  await page.mouse.up()
  expect([await undoCount(), (await redNode(page))?.x]).toEqual([1, 200])
})

test('a middle-button press finishes the shape being drawn and pans', async () => {
  const page = await pages.open()
  await page.evaluate(() => engine.editor.setTool('RECTANGLE'))
  await dragWithoutRelease(page, [100, 100], [200, 180])
  // The left button is still down, so the shape has to be finished by this press at 100 × 80. The
  // 200 pixels that follow pan the view, and the shape's center moves from (150, 140) to (350,
  // 140).
  await page.mouse.down({ button: 'middle' })
  await page.mouse.move(400, 180)
  await page.mouse.up({ button: 'middle' })
  // This late release of the left button must not stretch the finished shape to the pointer.
  await page.mouse.up()
  expect(await page.evaluate(() => engine.editor.getSelectedNode())).toMatchObject({
    x: 100,
    width: 100,
    height: 80,
  })
  expect((await screenshot(page)).colorAt(350, 140)).toEqual(DRAWN_GRAY)
  await page.evaluate(() => engine.editor.undoAction())
  expect((await screenshot(page)).colorAt(350, 140)).toEqual(PAGE)
})

test('a move continues outside the canvas; a release there, an undo and unmounting finish it', async () => {
  const page = await openWithRectangle()
  const undoCount = () => page.evaluate(() => engine.editor.undo.undoStack.length)
  const small = await page.evaluateHandle(() => {
    // The first canvas fills the window. Hiding it leaves only the small one, so points beyond 300
    // are outside any canvas.
    engine.canvas.style.display = 'none'
    return engine.mount(engine.editor, {}, { width: 300, height: 300 })
  })
  await dragWithoutRelease(page, [150, 130], [160, 130])
  // From 150 to 600 is 450 pixels, so x goes from 100 to 550 although the pointer has left the
  // canvas.
  await page.mouse.move(600, 500)
  await page.mouse.up()
  expect([await undoCount(), (await redNode(page))?.x]).toEqual([1, 550])
  await page.evaluate(() => engine.editor.undoAction())

  await dragWithoutRelease(page, [150, 130], [200, 130])
  // An undo in mid-drag drops the move, and the pointer events after it must not start it again.
  await page.evaluate(() => engine.editor.undoAction())
  await page.mouse.move(250, 130)
  await page.mouse.up()
  expect([await undoCount(), (await redNode(page))?.x]).toEqual([0, 100])

  await dragWithoutRelease(page, [150, 130], [200, 130])
  // Unmounting commits the move as it stands: 50 pixels, so x is 150, in one undo step.
  await small.evaluate((mounted) => mounted.unmount())
  expect([await undoCount(), (await redNode(page))?.x]).toEqual([1, 150])
})

test('the wheel pans, and zooms around the pointer with Ctrl; in one frame the zoom wins', async () => {
  const page = await pages.open()
  // Dispatches all events in one page call, so they fall into the same frame. The results are
  // those of `dispatchEvent`: false means that a handler prevented the browser's default action.
  const wheel = (
    ...events: Partial<
      Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'metaKey' | 'clientX' | 'clientY'>
    >[]
  ) =>
    page.evaluate(
      (inits) =>
        inits.map((init) =>
          engine.canvas.dispatchEvent(new WheelEvent('wheel', { cancelable: true, ...init })),
        ),
      events,
    )
  await page.mouse.move(200, 100)
  await page.mouse.wheel(30, 0)
  await expect.poll(() => viewport(page)).toEqual({ zoom: 1, panX: -30, panY: 0 })
  // Mode 1 counts in lines; 3 lines pan by 120 pixels, so a line is 40.
  expect(await wheel({ deltaY: 3, deltaMode: 1 })).toEqual([false])
  expect(await viewport(page)).toEqual({ zoom: 1, panX: -30, panY: -120 })

  const zoomIn = { deltaY: -200, metaKey: true, clientX: 170, clientY: 80 }
  // The two zooms together double the scale, and the pan between them is dropped. The document
  // point under the pointer is (170 + 30, 80 + 120) = (200, 200). To keep it there at zoom 2, the
  // pan becomes 170 - 400 = -230 and 80 - 400 = -320.
  await wheel(zoomIn, { deltaY: 500 }, zoomIn)
  expect(await viewport(page)).toEqual({
    zoom: expect.closeTo(2),
    panX: expect.closeTo(-230),
    panY: expect.closeTo(-320),
  })
})

test('a trackpad pinch gesture scales the zoom that it started with', async () => {
  const page = await pages.open()
  for (const [type, scale] of [
    ['gesturestart', 1],
    ['gesturechange', 2],
    ['gesturechange', 3],
  ] as const) {
    await page.evaluate(
      async ([name, fields]) => {
        // The `Event` constructor ignores unknown fields, so the scale and position are assigned
        // afterwards.
        engine.canvas.dispatchEvent(Object.assign(new Event(name), fields))
        await engine.drawn()
      },
      [type, { scale, clientX: 100, clientY: 0 }] as const,
    )
  }
  // Each scale is relative to the start of the gesture, so the result is 3, not 2 × 3. The point
  // at x = 100 stays in place: 100 - 100 × 3 = -200.
  expect(await viewport(page)).toEqual({ zoom: 3, panX: -200, panY: 0 })
})

test('one finger moves a node, a second ends the move and pinches, the remaining one pans', async () => {
  const page = await openWithRectangle({ hasTouch: true })
  const session = await page.context().newCDPSession(page)
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    ...points: [id: number, x: number, y: number][]
  ) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([id, x, y]) => ({ id, x, y })),
    })

  await touch('touchStart', [0, 150, 130])
  await touch('touchMove', [0, 200, 200])
  // The second finger commits the move of (50, 70), which puts the node at (150, 170).
  await touch('touchStart', [0, 200, 200], [1, 400, 200])
  await expect.poll(() => page.evaluate(() => engine.editor.undo.undoLabel)).toBe('Move')
  // The distance between the fingers grows from 200 to 400, so the zoom is 2. Their midpoint goes
  // from (300, 200) to (300, 250), which gives a pan of 300 - 600 = -300 and 250 - 400 = -150.
  await touch('touchMove', [0, 100, 250], [1, 500, 250])
  await expect
    .poll(() => viewport(page))
    .toEqual({ zoom: 2, panX: expect.closeTo(-300), panY: expect.closeTo(-150) })
  await touch('touchEnd', [1, 500, 250])
  // The remaining finger moves 40 to the right, so panX goes from -300 to -260.
  await touch('touchMove', [0, 140, 250])
  await expect.poll(() => viewport(page)).toMatchObject({ zoom: 2, panX: expect.closeTo(-260) })
  await touch('touchEnd')
  expect(await redNode(page)).toMatchObject({ x: 150, y: 170 })
})

test('layer rows are dragged down, up and into a frame', async () => {
  const page = await pages.open()
  await page.evaluate(() => {
    for (const id of ['a', 'b', 'c']) engine.add('RECTANGLE', { id, name: id })
    engine.add('FRAME', { id: 'frame', name: 'frame' })
    engine.mountLayerPanel()
  })
  const rows = page.getByRole('button')
  // `fraction` is the height within the target row: near the top means above it, near the bottom
  // below it, and the middle inside it.
  async function dragRow(name: string, targetName: string, fraction: number, instruction: string) {
    const target = page.getByRole('button', { name: targetName, exact: true })
    await page.getByRole('button', { name, exact: true }).hover()
    await page.mouse.down()
    const { x, y, height } = (await target.boundingBox())!
    let jiggle = 0
    await expect
      .poll(async () => {
        // The pointer shifts by a pixel on each attempt, so there is a new move event until the
        // row shows the instruction. Only then is the button released.
        await page.mouse.move(x + 50 + (jiggle++ % 2), y + height * fraction, { steps: 3 })
        return target.getAttribute('data-instruction')
      })
      .toBe(instruction)
    await page.mouse.up()
  }

  await dragRow('a', 'c', 0.1, 'reorder-above')
  await expect.poll(() => rows.allTextContents()).toEqual(['b', 'a', 'c', 'frame'])
  await dragRow('c', 'b', 0.9, 'reorder-below')
  await expect.poll(() => rows.allTextContents()).toEqual(['b', 'c', 'a', 'frame'])
  await dragRow('b', 'frame', 0.5, 'make-child')
  await expect.poll(() => rows.allTextContents()).toEqual(['c', 'a', 'frame', 'b'])
  expect(await page.locator('[data-instruction]').count()).toBe(0)
})

test('a canvas selection scrolls to its row; a rename renders one row and a drag none', async () => {
  const page = await pages.open()
  const renderedIds = await page.evaluateHandle(() => {
    for (let index = 0; index < 20; index++)
      engine.add('RECTANGLE', { id: `n${index}`, name: `n${index}` })
    return engine.mountLayerPanel()
  })
  await page.getByRole('button', { name: 'n19' }).waitFor()
  // The nodes share one position and size, so the click hits n19, which was added last and is on
  // top.
  await page.mouse.click(50, 50)
  const selected = page.getByRole('button', { pressed: true })
  // Five rows of 40 pixels are visible, so the last of them starts at 160.
  await expect.poll(async () => (await selected.boundingBox())?.y).toBe(160)

  // Empties the array in place, because the rows keep pushing to this same one.
  await renderedIds.evaluate((ids) => ids.splice(0))
  await dragWithoutRelease(page, [50, 50], [300, 300])
  await page.mouse.up()
  // The rename follows the drag, so a single check of the log shows that the drag rendered no row
  // and the rename one.
  await page.evaluate(() => engine.editor.renameNode('n19', 'Logo'))
  await expect.poll(() => renderedIds.jsonValue()).toEqual(['n19'])
  expect(await selected.textContent()).toBe('Logo')
})
