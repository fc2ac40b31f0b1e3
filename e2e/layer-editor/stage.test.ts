/*
 * Drives the layer editor in a real window and judges it by sampled pixel colours, element counts
 * and field values. The tests share one launched application, except the one that needs a
 * different device scale, and each opens its own editor. Points are given in document coordinates,
 * and `toClient` turns them into window positions for the view of that moment. A client point
 * therefore has to be taken before the step that changes the view, or taken again after it. Many
 * checks poll, because drawing follows input with a delay.
 */
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { availableLocales } from '../../engine/i18n/locales'
import type { LayerNodeSeed } from '../../local-service/layers/seed-document'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, navigateInPage, openEditor } from './editor-driver'

const GREEN = '#00FF00'
const SHAPE_GRAY = '#D4D4D4'
const BADGE: LayerNodeSeed = { id: 'badge', type: 'rectangle', fill: GREEN, x: 20, y: 300 }
/**
 * Dragging from here to [120, 550] asks for a move of 200 down, so the old and new places can be
 * told apart by colour.
 */
const ON_BADGE = [120, 350] as const

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

function preview({ page }: EditorDriver, surface: 'source' | 'reconstructed') {
  return page.locator(`.layer-preview[data-surface="${surface}"]`)
}

test('the live canvas moves between the panels; a preview is redrawn only when its view changes', async () => {
  const editor = await openEditor(running, { separated: true, nodes: [BADGE] })
  // Holds the DOM element itself rather than a locator, so the last line can prove that this very
  // canvas was moved and not replaced.
  const canvas = await editor.canvas.elementHandle()
  const sourceRenders = () => preview(editor, 'source').getAttribute('data-preview-renders')
  // The counter must exist before it is read, or the later comparison would be null against null
  // and prove nothing.
  await expect.poll(sourceRenders).not.toBeNull()
  const rendersBefore = await sourceRenders()
  await editor.drag(ON_BADGE, [120, 550])
  // Taken while the result panel is live. After the switch the same document point maps elsewhere,
  // but this window position still lies on the result panel.
  const badgeOnResult = await editor.toClient([120, 550])
  // Gives an unwanted redraw of the source preview time to happen before its counter is compared.
  await editor.nextFrames()
  expect(await sourceRenders()).toBe(rendersBefore)

  await editor.button('选择原图').click()
  await editor.page.getByText('可编辑原图').waitFor()
  // The live canvas now shows the source, which has no badge, while the preview left on the other
  // panel must still show the moved one.
  expect(await editor.colorAt([120, 550])).not.toBe(GREEN)
  await expect.poll(() => editor.colorAtClient(badgeOnResult)).toBe(GREEN)

  await editor.tool('矩形').click()
  await editor.drag([500, 500], [700, 700])
  // [600, 600] is the middle of the rectangle drawn from 500 to 700, and again the position is
  // saved before the panels swap.
  const shapeOnSource = await editor.toClient([600, 600])
  await editor.button('选择重建图').click()
  await editor.page.getByText('点击选择并编辑').waitFor()
  await expect.poll(() => editor.colorAtClient(shapeOnSource)).toBe(SHAPE_GRAY)

  await editor.toggleRow('原图画布', '隐藏')
  await editor.page.getByRole('region', { name: '原图画布' }).waitFor({ state: 'detached' })
  await expect.poll(() => editor.colorAt([120, 550])).toBe(GREEN)
  expect(await canvas?.evaluate((element) => element.isConnected)).toBe(true)
})

test('on a display scaled to 150 %, each pixel of the live canvas is one device pixel', async () => {
  // The odd sizes are deliberate: 401 × 1.5 = 601.5, and a canvas cannot have half a pixel.
  const scaled = await launchWithService({ deviceScaleFactor: 1.5, width: 1441, height: 901 })
  onTestFinished(() => scaled.close())
  for (const separated of [false, true]) {
    const editor = await openEditor(scaled, { separated, size: { width: 401, height: 401 } })
    await editor.button('100%').click()
    const mismatch = () =>
      editor.canvas.evaluate((canvas: HTMLCanvasElement) => {
        const { width, height } = canvas.getBoundingClientRect()
        // Distance between the size in device pixels and the size of the drawing buffer. A canvas
        // 401 wide on screen with a buffer of 602 would give at least 0.5 and fail the limit of
        // 0.1.
        return Math.hypot(width * 1.5 - canvas.width, height * 1.5 - canvas.height)
      })
    await expect.poll(mismatch).toBeLessThan(0.1)
  }
})

test('at a high zoom the live canvas covers only the stage, and still takes clicks after a pan', async () => {
  const editor = await openEditor(running, { separated: true, nodes: [BADGE] })
  const { page } = editor
  await page.mouse.move(700, 450)
  await page.keyboard.down('Control')
  // Zoom goes in steps, so the label is awaited below before any position is computed; a position
  // taken during the zoom would be stale.
  for (let step = 0; step < 6; step++) await page.mouse.wheel(0, -240)
  await page.keyboard.up('Control')
  await page.getByText('400%').waitFor()
  await page.locator('.layer-preview[data-mode="backdrop"]').waitFor()

  const [x, y] = await editor.toClient(ON_BADGE)
  await page.mouse.move(1100, 450)
  await page.keyboard.down('Space')
  await page.mouse.down()
  // The pan moves by (600 - x, 450 - y), which puts the badge point at (600, 450). With x = 300
  // and y = 700 the drag ends at (1400, 200), a shift of +300 and -250.
  await page.mouse.move(1100 + 600 - x, 450 + 450 - y, { steps: 3 })
  await page.mouse.up()
  await page.keyboard.up('Space')
  await expect.poll(() => editor.colorAtClient([600, 450])).toBe(GREEN)
  expect((await editor.canvas.boundingBox())!.width).toBeLessThan(1440)
  await page.mouse.click(600, 450)
  // Y shows the seeded 300 only if the click selected the badge, so hit testing follows zoom and
  // pan, and panning did not move the layer.
  expect(await editor.field('Y').inputValue()).toBe('300')
})

test('an image that is too long for a texture shows, and its views can be switched', async () => {
  // 17,000 rows exceed 16,384, a common limit for the side of a WebGL texture. Filling each byte
  // with 255 makes the image opaque white.
  const photo = new PNG({ width: 400, height: 17_000 })
  photo.data.fill(255)
  const image = `data:image/png;base64,${PNG.sync.write(photo).toString('base64')}`
  const editor = await openEditor(running, { image, separated: true })
  await expect.poll(() => editor.colorAt([200, 8_500])).toBe('#FFFFFF')
  await editor.page.getByText('背景图', { exact: true }).click({ timeout: 5_000 })
  await editor.page.getByRole('radio', { name: '背景图', checked: true }).waitFor()
})

test('the review filter and the search narrow the list; review boxes follow a drag', async () => {
  const editor = await openEditor(running, { separated: true })
  const { page } = editor
  const texts = editor.document.document.nodes.filter(({ type }) => type === 'text')
  const toReview = texts.filter(({ needs_review }) => needs_review)
  // Counts without waiting, so the rows have to be there when `openEditor` resolves.
  const listedTexts = () => page.locator('.layer-row-size').count()
  expect(await listedTexts()).toBe(texts.length)
  await page.getByLabel('只看待校对').check()
  expect(await listedTexts()).toBe(toReview.length)
  await page.getByLabel('搜索文字').fill('没有这句话')
  await page.getByText('没有匹配的文字图层').waitFor()

  // The search above still matches nothing here, yet the boxes on the stage must remain. This
  // needs a first text to review that belongs to the first box.
  const { x, y, width, height } = toReview[0]!
  const box = page.locator('.review-box').first()
  const { y: top } = (await box.boundingBox())!
  const [clientX, clientY] = await editor.toClient([x + width / 2, y + height / 2])
  await page.mouse.move(clientX, clientY)
  await page.mouse.down()
  await page.mouse.move(clientX, clientY + 100)
  // The pointer moves 100 pixels; 90 leaves some room. The button is still down, so the box has to
  // follow during the drag and not just after it.
  await expect.poll(async () => (await box.boundingBox())!.y - top).toBeGreaterThan(90)
  await page.mouse.up()
  await page.getByLabel('位置框').uncheck()
  expect(await box.count()).toBe(0)
})

test('the canvas recovers from a lost WebGL context', async () => {
  const editor = await openEditor(running, { nodes: [BADGE] })
  await editor.canvas.evaluate(async (canvas: HTMLCanvasElement) => {
    // Must be fetched before the loss, since a lost context returns null for extensions.
    const extension = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
    // The timer lets the other listeners of the event finish first. A context can be restored only
    // if one of them has called `preventDefault`.
    const lost = new Promise((resolve) =>
      canvas.addEventListener('webglcontextlost', () => setTimeout(resolve)),
    )
    extension.loseContext()
    await lost
    extension.restoreContext()
  })
  await editor.drag(ON_BADGE, [120, 550])
  await expect.poll(() => editor.colorAt([120, 550])).toBe(GREEN)
})

test('the first Alt-drag names its copy in Chinese, from that catalog alone', async () => {
  const { page } = running.application
  // With an English browser, a Chinese name cannot come from the browser language.
  expect(await page.evaluate(() => navigator.language)).toMatch(/^en/)
  const fetchedCatalogs: string[] = []
  // Registered before the reload, so it sees the catalogs from the start of the page load. A URL
  // with `/assets/zh-CN-` adds `zh-CN`.
  page.on('requestfinished', (request) => {
    const isFetched = (locale: string) => request.url().includes(`/assets/${locale}-`)
    fetchedCatalogs.push(...availableLocales.filter(isFetched))
  })
  // A catalog is fetched once per page load, and an editor with unsaved work blocks a reload.
  await navigateInPage(page, '/agent')
  await page.reload()

  const editor = await openEditor(running, { nodes: [BADGE] })
  await expect.poll(() => fetchedCatalogs).toContain('zh-CN')
  await page.keyboard.down('Alt')
  await editor.drag(ON_BADGE, [120, 550])
  await page.keyboard.up('Alt')

  // Keeps the nodes that have a parent, which leaves the badge and its copy.
  const layers = (await editor.save()).filter((node) => node.parent_id)
  expect(layers.map(({ name }) => name)).toEqual(['badge', 'badge 副本'])
  // An exact list also fails on a second fetch or on a further language.
  expect(fetchedCatalogs).toEqual(['zh-CN'])
})
