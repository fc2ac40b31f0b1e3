/*
 * Drives the vector tools in a real browser page through mouse, keyboard and toolbar buttons, then
 * checks the stored document, the undo labels and single pixels. One server is started before the
 * tests, and each test opens its own page from it. `documentOf` copies the state out of the page
 * as plain data, so a snapshot taken before an edit can later be compared with the state after
 * undo or redo. Callbacks given to `page.evaluate` run in the page, where `engine` is a global,
 * and see values of the test only if these are passed in.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { VectorNetwork } from '../../engine/document/records/vector-network'
import { pathDataToVectorNetwork } from '../../engine/render/paths/parse-path-data'
import { vectorNetworkToPathData } from '../../engine/render/paths/write-path-data'
import { type EnginePages, screenshot, serveEnginePage } from './engine-page'

const BLACK = [0, 0, 0]
const PAGE = [245, 245, 245]
const RULER = [36, 36, 36]

type XY = readonly [x: number, y: number]

let pages: EnginePages
beforeAll(async () => {
  pages = await serveEnginePage()
})
// `pages` is still undefined if the server failed to start; the optional call keeps that first
// error from being followed by a second one.
afterAll(() => pages?.close())

const openWithTools = () => pages.open({}, '?tools')
const clickButton = (page: Page, name: string) => page.getByRole('button', { name }).click()

async function drag({ mouse }: Page, from: XY, to: XY) {
  await mouse.move(...from)
  await mouse.down()
  // The pointer travels in four moves, so the page sees a drag and not a jump: 200 to 140 arrives
  // as 185, 170, 155 and 140.
  await mouse.move(...to, { steps: 4 })
  await mouse.up()
}

/**
 * The key goes up only after the promise of `act` has resolved, so it is held during the whole
 * gesture.
 */
async function withKey({ keyboard }: Page, key: string, act: () => Promise<void>) {
  await keyboard.down(key)
  await act()
  await keyboard.up(key)
}

/** The page's nodes, each with its vertices on the page, and the undo labels. */
const documentOf = (page: Page) =>
  page.evaluate(() => {
    const { editor } = engine
    // Vertices are relative to their node, so its position is added before rounding. Each child of
    // the page must have a vector network, or this throws.
    const paths = editor.getChildren(editor.state.currentPageId).map(({ x, y, vectorNetwork }) => ({
      points: vectorNetwork!.vertices
        .map((it) => `${Math.round(x + it.x)},${Math.round(y + it.y)}`)
        .join(' '),
      segments: vectorNetwork!.segments,
      regionCount: vectorNetwork!.regions.length,
    }))
    return { paths, history: editor.undo.undoStack.map(({ label }) => label) }
  })

test('a closed curve is drawn, edited point by point, and the edit undone in one step', async () => {
  const page = await openWithTools()
  await clickButton(page, 'Pen')
  await page.mouse.click(100, 100)
  await page.mouse.click(400, 100)
  await page.mouse.click(400, 300)
  // Pressing sets the fourth vertex at 200,300, and dragging before the release pulls out its
  // handle.
  await drag(page, [200, 300], [140, 300])
  // Three pixels right of and two below the first vertex: near enough to close the path instead of
  // adding a fifth vertex.
  await page.mouse.click(103, 102)
  const drawn = await documentOf(page)
  expect(drawn.paths).toMatchObject([{ points: '100,100 400,100 400,300 200,300', regionCount: 1 }])
  // Segment 3 closes the path from 200,300 back to 100,100. Its start tangent is the dragged
  // offset, 140 - 200 = -60.
  expect(drawn.paths[0]!.segments[3]).toMatchObject({
    tangentStart: { x: -60, y: 0 },
    tangentEnd: { x: 0, y: 0 },
  })

  // The double-click inside the shape starts editing. Then one vertex moves to 500,400, a handle
  // is pulled from 200,300, a vertex is added on the top edge, and the one at 400,100 is removed
  // with Alt.
  await page.mouse.dblclick(250, 200)
  await drag(page, [400, 300], [500, 400])
  await withKey(page, 'ControlOrMeta', () => drag(page, [200, 300], [200, 360]))
  await clickButton(page, 'Pen')
  await page.mouse.click(250, 104)
  await withKey(page, 'Alt', () => page.mouse.click(400, 100))
  await clickButton(page, 'Select')
  // The edits are still pending: neither the nodes nor the undo labels change until the click on
  // the empty canvas ends the editing.
  expect(await documentOf(page)).toEqual(drawn)
  await page.mouse.click(700, 100)

  const edited = await documentOf(page)
  expect(edited.history).toEqual(['Create vector', 'Edit vector'])
  expect(edited.paths).toMatchObject([
    { points: '100,100 500,400 200,300 250,100', regionCount: 1 },
  ])
  expect(edited.paths[0]!.segments[2]!.tangentEnd).toEqual({ x: 0, y: 60 })
  await page.mouse.click(700, 100)
  const strokeColors = async () => {
    const { colorAt } = await screenshot(page)
    // The first point lies on the drawn right edge, from 400,100 to 400,300. The second is the
    // middle of the edited edge from 250,100 to 500,400. Just one of them is black in each state.
    return [colorAt(400, 150), colorAt(375, 250)]
  }
  expect(await strokeColors()).toEqual([PAGE, BLACK])

  await clickButton(page, 'Undo')
  expect(await documentOf(page)).toEqual(drawn)
  expect(await strokeColors()).toEqual([BLACK, PAGE])
  await clickButton(page, 'Redo')
  expect(await documentOf(page)).toEqual(edited)
})

test('an open path is continued from its first vertex, and Space moves the new vertex', async () => {
  const page = await openWithTools()
  await clickButton(page, 'Pen')
  await page.mouse.click(200, 200)
  await page.mouse.click(400, 300)
  await clickButton(page, 'Finish path')
  await page.mouse.dblclick(300, 250)
  await clickButton(page, 'Pen')
  // Starting at the first vertex continues the path from that end, which is why the expected order
  // begins with 400,300.
  await page.mouse.click(200, 200)
  await page.mouse.move(100, 300)
  await page.mouse.down()
  await withKey(page, 'Space', async () => {
    // The first move with Space held sets the reference point. The next one shifts the vertex by
    // 20,50, from 100,300 to 120,350.
    await page.mouse.move(100, 301)
    await page.mouse.move(120, 351)
  })
  await page.mouse.up()
  await clickButton(page, 'Finish path')
  expect(await documentOf(page)).toMatchObject({
    paths: [{ points: '400,300 200,200 120,350', regionCount: 0 }],
    history: ['Create vector', 'Edit vector'],
  })
})

test('adding vertices does not change the curve, as measured by the browser', async () => {
  const page = await pages.open()
  const original = pathDataToVectorNetwork(
    'M100 100C500 0 0 0 400 100L400 300C300 500 0 200 100 100Z',
  )
  const measure = (network: VectorNetwork) =>
    page.evaluate((pathData) => {
      const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
      path.setAttribute('d', pathData)
      const length = path.getTotalLength()
      // Samples the middle of twelve equal lengths, at 1/24, 3/24 and so on up to 23/24, so none
      // falls on the start or end of the path.
      const points = Array.from({ length: 12 }, (_, step) =>
        path.getPointAtLength((length * (step + 0.5)) / 12),
      )
      return { length, points: points.map(({ x, y }) => ({ x, y })) }
    }, vectorNetworkToPathData(network, 6).join(''))

  const before = await measure(original)
  const split = await page.evaluate(
    ({ vectorNetwork, points }) => {
      const { editor, add } = engine
      editor.enterNodeEditMode(add('VECTOR', { vectorNetwork }))
      // The offset puts the requested position beside the curve, so the new vertex must be placed
      // on the curve and not where it was asked for.
      for (const { x, y } of points) editor.nodeEditAddVertex(x + 2, y - 2)
      const { vertices, segments, regions } = editor.state.nodeEditState!
      return { vertices, segments, regions }
    },
    { vectorNetwork: original, points: before.points },
  )
  expect(split.vertices).toHaveLength(3 + 12)
  const after = await measure(split)
  // With 0 digits, `toBeCloseTo` accepts a difference below 0.5.
  expect(after.length).toBeCloseTo(before.length, 0)
  expect(after.points).toEqual(
    before.points.map(({ x, y }) => ({ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) })),
  )
})

test('hovering, clicking and dragging a name label act on its node', async () => {
  const page = await openWithTools()
  await page.evaluate(async () => {
    const box = { y: 100, width: 150, height: 100 }
    engine.add('SECTION', { id: 'section', name: 'Section', x: 100, ...box })
    engine.add('COMPONENT', { id: 'component', name: 'Button', x: 300, ...box })
    engine.add('FRAME', { id: 'frame', name: 'Screen', x: 500, ...box })
    await engine.drawn()
  })
  const selection = () => page.evaluate(() => [...engine.editor.state.selectedIds])
  // Labels sit above their nodes: y 88 is 12 pixels over the top edge at 100.
  await page.mouse.move(320, 88)
  expect(await page.evaluate(() => engine.editor.state.hoveredNodeId)).toBe('component')
  await page.mouse.click(130, 80)
  expect(await selection()).toEqual(['section'])

  await page.evaluate(() => engine.editor.select(['frame']))
  await drag(page, [530, 86], [530, 286])
  expect(await page.evaluate(() => engine.editor.getNode('frame'))).toMatchObject({
    x: 500,
    y: 300,
  })
})

test('rulers show unless the window is narrow or the URL has no-rulers', async () => {
  const cornerColor = async (page: Page) => (await screenshot(page)).colorAt(5, 5)
  const page = await pages.open({ viewport: { width: 768, height: 300 } }, '?tools')
  expect(await cornerColor(page)).toEqual(RULER)
  await page.setViewportSize({ width: 767, height: 300 })
  // The canvas follows a resize with a delay, so the color is polled. 768 is the narrowest width
  // with rulers.
  await expect.poll(() => cornerColor(page), { timeout: 10_000 }).toEqual(PAGE)
  expect(await cornerColor(await pages.open({}, '?tools&no-rulers'))).toEqual(PAGE)
})
