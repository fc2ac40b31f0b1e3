/*
 * Tests painting on the source image and on the clean background: strokes, copied regions, undo,
 * applying and resetting. Most tests read the repair canvas before and after an action and compare
 * hashes or single pixels, and the requests recorded by the service show which bitmaps were sent.
 * One application is shared by the tests, while the request record is cleared before each.
 * Failures and held saves are armed on the service before the click that meets them.
 */
import { createHash } from 'node:crypto'
import type { PNG } from 'pngjs'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { seededRandom } from '../../engine/document/testing/seeded-random'
import { gradientPng } from '../../layer-editor/testing/gradient-png'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { type EditorDriver, openEditor, type Position, SAVE_REQUEST } from './editor-driver'
import {
  chooseRepairTool,
  copyRegion,
  decodePngUrl,
  hashRepairCanvas,
  readRepairCanvas,
} from './repair-driver'

const SIZE = { width: 900, height: 900 }
const REPAIR_REQUEST = { method: 'POST', path: '/api/v2/layer-documents/:id/background-repairs' }
const SOURCE_REQUEST = { method: 'POST', path: '/api/v2/layer-documents/:id/source-applications' }
const ASSET_REQUEST = { method: 'GET', path: '/api/v2/layer-assets/:id/content' }
const PENCIL_COLOR = '211922ff'

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())
// The record of requests outlives a test, so without this the exact lists and counts of sent
// bitmaps would include those of earlier tests.
beforeEach(() => running.service.control.clearRequests())

const digest = ({ data }: PNG) => createHash('sha1').update(data).digest('hex')
/**
 * Gives the four RGBA bytes as eight hex digits. In an image 80 pixels wide, [2, 1] is pixel 82,
 * so bytes 328 to 331 are read. Positions must be whole numbers inside the image.
 */
const pixelAt = ({ data, width }: PNG, [x, y]: Position) =>
  data.subarray((y * width + x) * 4, (y * width + x + 1) * 4).toString('hex')
/**
 * Gives one digest per recorded request. It covers the decoded pixels, not the PNG file, so two
 * encodings of the same bitmap are equal.
 */
const sentBitmaps = (request: typeof REPAIR_REQUEST) =>
  running.service.control
    .requests(request)
    .map(({ body }) => digest(decodePngUrl((body as { data_url: string }).data_url)))
const unappliedMarker = ({ page }: EditorDriver) => page.getByText('· 位图编辑尚未应用')
const openSeparated = () => openEditor(running, { size: SIZE, separated: true, nodes: [] })

test('strokes and pastes undo and redo exactly, and the service gets the canvas as it is', async () => {
  const editor = await openSeparated()
  const { keyboard } = editor.page
  const read = () => hashRepairCanvas(editor, 'clean')
  // The fixed seed gives the same strokes on each run.
  const random = seededRandom(7)
  // Strokes start clear of the tool's options, and some run off the image.
  const start = (): Position => [random.float(20, 880), random.float(500, 880)]
  const end = (): Position => [random.float(-30, 930), random.float(-30, 930)]
  const states = [await read()]
  // Each state must be new. A stroke that changed nothing would otherwise go unnoticed, and an
  // undo to an equal state would prove nothing.
  const record = async () => {
    const state = await read()
    expect(states).not.toContain(state)
    states.push(state)
  }
  // The image must be shown smaller than its 900 pixels, so that the strokes below also exercise
  // the conversion from screen to image positions.
  expect((await editor.imageBounds()).width).toBeLessThan(SIZE.width)

  await editor.tool('矩形选择框').click()
  await copyRegion(editor, 'source', [500, 40], [880, 500])
  await keyboard.press('Control+v')
  await editor.button('应用背景修复').waitFor()
  await record()
  for (const tool of ['铅笔', '橡皮擦', '仿制图章', '修复笔']) {
    await chooseRepairTool(editor, tool)
    // The stamp needs a sample point before it can paint. This click is not recorded as a state,
    // so it must not add an undo step, or the undo loop below would be one state behind.
    if (tool === '仿制图章') await editor.click([450, 600])
    for (let stroke = 0; stroke < 2; stroke++) {
      await editor.drag(start(), end())
      await record()
    }
  }
  // There are ten states: the loaded one, the paste and two strokes for each of four tools. The
  // slice drops the current state, which leaves nine undos that end at the loaded image.
  for (const state of states.toReversed().slice(1)) {
    await keyboard.press('Control+z')
    expect(await read()).toBe(state)
  }
  expect(await unappliedMarker(editor).count()).toBe(0)
  for (const _ of states.slice(1)) await keyboard.press('Control+Shift+z')
  const painted = await readRepairCanvas(editor, 'clean')
  expect(await read()).toBe(states.at(-1))
  // At least one pixel must be fully transparent, so that the comparison with the sent bitmap also
  // covers erased areas.
  expect(painted.data.some((value, index) => index % 4 === 3 && value === 0)).toBe(true)

  await editor.tool('应用位图编辑').click()
  await unappliedMarker(editor).waitFor({ state: 'detached' })
  await editor.page.locator('.repair-brush-layer').waitFor()
  // The list must hold exactly one digest, so this checks both that the apply posted once and that
  // no pixel changed on the way.
  expect(sentBitmaps(REPAIR_REQUEST)).toEqual([digest(painted)])
  expect(await editor.tool('撤销').isDisabled()).toBe(true)
  await editor.page.reload()
  await editor.waitUntilReady()
  // After the reload the canvas is filled from what was stored, so an equal hash shows that the
  // painting survived the round trip exactly.
  expect(await read()).toBe(states.at(-1))
})

test('a stroke changes what lies under its path, and nothing else, on and beyond each edge', async () => {
  const side = 80
  const image = Buffer.from(gradientPng({ width: side, height: side }, 128)).toString('base64')
  const editor = await openEditor(running, { image: `data:image/png;base64,${image}` })
  const { keyboard, mouse } = editor.page
  // Along the left edge, out of the image, along outside it and back in.
  const path: Position[] = [
    [0.5, 16],
    [0.5, 30],
    [-20, 30],
    [-20, 60],
    [12, 60],
  ]
  // Gives the shortest distance from a point to the path, segment by segment. `share` tells how
  // far along a segment the nearest point lies, and is held between 0 and 1 so that the ends count
  // too. For [10.5, 45] the first two segments are about 18 away, the third 30.5 and the last 15,
  // so the result is 15. A segment of length zero would divide by zero, so neighbouring points of
  // the path must differ.
  const distanceToPath = ([x, y]: Position) => {
    const distances = path.slice(1).map(([endX, endY], index) => {
      const [startX, startY] = path[index]!
      const [dx, dy] = [endX - startX, endY - startY]
      const share = ((x - startX) * dx + (y - startY) * dy) / (dx * dx + dy * dy)
      const nearest = Math.min(1, Math.max(0, share))
      return Math.hypot(x - startX - dx * nearest, y - startY - dy * nearest)
    })
    return Math.min(...distances)
  }
  // One quarter turns [0.5, 16] into [64, 0.5], which moves the path from the left edge to the
  // top. Four quarters bring a point back to where it was.
  const rotate = ([x, y]: Position, quarters: number): Position =>
    quarters === 0 ? [x, y] : rotate([side - y, x], quarters - 1)

  const faults: string[] = []
  for (const [tool, radius] of Object.entries({ 铅笔: 4, 橡皮擦: 12, 修复笔: 8, 仿制图章: 8 })) {
    await chooseRepairTool(editor, tool)
    for (const quarters of [0, 1, 2, 3]) {
      const before = await readRepairCanvas(editor, 'source')
      // The sample point turns with the path, so the stamp meets the same layout at each edge.
      if (tool === '仿制图章') {
        await keyboard.down('Alt')
        await editor.click(rotate([40, 30], quarters))
        await keyboard.up('Alt')
      }
      for (const [index, position] of path.entries()) {
        await mouse.move(...(await editor.toClient(rotate(position, quarters))))
        // The button goes down only after the pointer has reached the first point. Pressed
        // earlier, it would start the stroke from wherever the last one ended.
        if (index === 0) await mouse.down()
      }
      await mouse.up()
      const after = await readRepairCanvas(editor, 'source')
      for (let pixel = 0; pixel < side * side; pixel++) {
        const [x, y] = [pixel % side, Math.floor(pixel / side)]
        // The path stays fixed and the pixel's centre is turned back instead. After `quarters`
        // turns, another 4 - `quarters` complete the circle.
        const distance = distanceToPath(rotate([x + 0.5, y + 0.5], 4 - quarters))
        // A changed pixel may lie up to radius + 1.5 from the path, and an unchanged one no nearer
        // than radius / 2 - 1. For a radius of 12, changes must end by 13.5 and everything closer
        // than 5 must change.
        const isChanged = pixelAt(before, [x, y]) !== pixelAt(after, [x, y])
        // In between, a soft brush fades out.
        if (isChanged ? distance > radius + 1.5 : distance < radius / 2 - 1) {
          // Faults are collected rather than asserted one by one, so a failure lists each wrong
          // pixel with its tool and edge.
          faults.push(`${tool}, edge ${quarters}: ${x}, ${y}`)
        }
      }
      // Clears the stroke, so that the next edge or tool starts from an unpainted image.
      await editor.tool('重置位图编辑').click()
    }
  }
  expect(faults).toEqual([])
})

test('a region of the source is pasted onto the same pixels, and closing the prompt undoes it', async () => {
  const editor = await openSeparated()
  const clean = await readRepairCanvas(editor, 'clean')
  await editor.button('选择原图').click()
  const source = await readRepairCanvas(editor, 'source')
  await editor.tool('矩形选择框').click()
  // The region holds a part of the headline, which only the source has.
  await copyRegion(editor, 'source', [880, 250], [500, 20])
  // The double click must not leave a second paste behind, since closing the prompt once has to
  // bring back the clean canvas below.
  await editor.button('粘贴复制区域').dblclick()
  await editor.button('应用背景修复').waitFor()

  const pasted = await readRepairCanvas(editor, 'clean')
  // Only columns 505 to 874 are read, and the row ranges also stay 5 pixels away from the region's
  // borders. The drag may round a border by a pixel without failing the test.
  const rows = ({ data, width }: PNG, from: number, to: number) =>
    Array.from({ length: to - from }, (_, row) => {
      const offset = (from + row) * width
      return data.toString('base64', (offset + 505) * 4, (offset + 875) * 4)
    }).join()
  // The source and the clean image must differ here, or the next check would pass without any
  // paste. Comparing to a boolean keeps long pixel strings out of a failure message.
  expect(rows(source, 25, 245) === rows(clean, 25, 245)).toBe(false)
  expect(rows(pasted, 25, 245) === rows(source, 25, 245)).toBe(true)
  expect(rows(pasted, 255, 900) === rows(clean, 255, 900)).toBe(true)

  await editor.button('取消粘贴区域').click()
  expect(digest(await readRepairCanvas(editor, 'clean'))).toBe(digest(clean))
  expect(await unappliedMarker(editor).count()).toBe(0)
  expect(sentBitmaps(REPAIR_REQUEST)).toEqual([])
})

test('a region copied while another is unapplied can be pasted before and after the apply', async () => {
  const editor = await openSeparated()
  const { keyboard } = editor.page
  const read = () => hashRepairCanvas(editor, 'clean')
  await editor.tool('矩形选择框').click()
  await copyRegion(editor, 'source', [500, 20], [880, 250])
  await editor.button('粘贴复制区域').click()
  await editor.button('应用背景修复').waitFor()
  const first = await read()

  await copyRegion(editor, 'source', [20, 20], [400, 250])
  // Undo and redo act on the first paste while the second region is already copied. They must
  // restore the canvas without losing that copy, which is pasted next.
  await keyboard.press('Control+z')
  await keyboard.press('Control+Shift+z')
  expect(await read()).toBe(first)
  await editor.button('粘贴复制区域').click()
  await editor.button('应用背景修复').waitFor()
  const both = await read()
  expect(both).not.toBe(first)

  // Takes back the second paste, so that only the first is applied. The copied region must outlive
  // the apply, and pasting it again must give the very same canvas as before.
  await keyboard.press('Control+z')
  await editor.tool('应用位图编辑').click()
  await unappliedMarker(editor).waitFor({ state: 'detached' })
  expect(await read()).toBe(first)
  await editor.button('粘贴复制区域').click()
  await editor.button('应用背景修复').waitFor()
  expect(await read()).toBe(both)
})

test('the clone stamp copies from its sample point; abandoning and resetting restore the image', async () => {
  const editor = await openEditor(running, { size: SIZE })
  const { keyboard, mouse } = editor.page
  const read = () => readRepairCanvas(editor, 'source')
  const loaded = digest(await read())
  await chooseRepairTool(editor, '铅笔')
  await mouse.move(...(await editor.toClient([600, 600])))
  await mouse.down()
  // Read while the button is still down: the stroke is on the canvas before it ends.
  expect(pixelAt(await read(), [600, 600])).toBe(PENCIL_COLOR)
  // Changing the tool in the middle of a stroke abandons it, and releasing the button afterwards
  // must not bring it back.
  await keyboard.press('v')
  await mouse.up()
  expect(digest(await read())).toBe(loaded)

  await chooseRepairTool(editor, '铅笔')
  await editor.click([600, 600])
  await chooseRepairTool(editor, '仿制图章')
  await editor.click([300, 300])
  // The Alt click moves the sample point onto the pencil dot at [600, 600], replacing whatever the
  // plain click before it set.
  await keyboard.down('Alt')
  await editor.click([600, 600])
  await keyboard.up('Alt')
  await editor.click([400, 700])
  // Each click starts from the sample point again. If the offset of the first click were kept, 200
  // right and 100 up, this one would copy from [900, 100] and miss the dot.
  await editor.click([700, 200])
  const cloned = await read()
  expect([pixelAt(cloned, [400, 700]), pixelAt(cloned, [700, 200])]).toEqual([
    PENCIL_COLOR,
    PENCIL_COLOR,
  ])

  await editor.tool('重置位图编辑').click()
  expect(digest(await read())).toBe(loaded)
})

test.each([false, true])(
  'tool options never cover the image, and applying keeps them and the view (separated: %s)',
  async (separated) => {
    const editor = await openEditor(running, { size: SIZE, separated })
    const { page } = editor
    await page.setViewportSize({ width: 1024, height: 700 })
    await editor.button('适应画布').click()
    if (separated) await page.getByText('背景图', { exact: true }).click()
    for (const tool of ['铅笔', '仿制图章', '修复笔']) {
      await chooseRepairTool(editor, tool)
      // The options must end to the left of the image even in this small window.
      const options = (await page.locator('.repair-popover').boundingBox())!
      expect(options.x + options.width).toBeLessThan((await editor.imageBounds()).x)
    }

    const brushSize = page.getByRole('slider', { name: '笔刷大小' })
    await brushSize.press('End')
    const size = await brushSize.inputValue()
    await editor.button('放大画布').click()
    await page.keyboard.down('Space')
    await editor.drag([500, 500], [450, 400])
    await page.keyboard.up('Space')
    // Taken after zooming and panning but before the stroke, so it is the view that the apply has
    // to keep.
    const view = await editor.imageBounds()
    await editor.drag([450, 450], [500, 600])
    await editor.tool('应用位图编辑').click()
    await unappliedMarker(editor).waitFor({ state: 'detached' })
    await chooseRepairTool(editor, '修复笔')
    expect([await editor.imageBounds(), await brushSize.inputValue()]).toEqual([view, size])
    // The page is shared with the tests that follow, which should not inherit the small window.
    await page.setViewportSize({ width: 1440, height: 900 })
  },
)

test('undo works after a pencil color was chosen, and ends the request to apply the stroke', async () => {
  const editor = await openEditor(running, { size: SIZE })
  const loaded = await hashRepairCanvas(editor, 'source')
  await chooseRepairTool(editor, '铅笔')
  await editor.drag([400, 600], [600, 700])
  // Asking for another tool with an unapplied stroke brings up the alert, which the undo has to
  // remove together with the stroke.
  await editor.page.keyboard.press('v')
  await editor.alert.getByText('请先应用或重置当前位图编辑').waitFor()
  await editor.page.getByLabel('铅笔颜色').fill('#ff0000')
  // The key is pressed while the color field has the focus, where the undo must still reach the
  // canvas.
  await editor.page.getByLabel('铅笔颜色').press('Control+z')
  expect(await hashRepairCanvas(editor, 'source')).toBe(loaded)
  expect(await editor.alert.count()).toBe(0)
})

test('Space pans after the brush size was changed', async () => {
  const editor = await openEditor(running, { size: SIZE })
  await chooseRepairTool(editor, '铅笔')
  // Leaves the focus on the slider, so the test covers Space pressed while a control has the
  // focus.
  await editor.page.getByRole('slider', { name: '铅笔粗细' }).press('End')
  const { x } = await editor.imageBounds()
  await editor.page.mouse.move(...(await editor.toClient([400, 400])))
  await editor.page.keyboard.down('Space')
  await editor.drag([400, 400], [600, 400])
  await editor.page.keyboard.up('Space')
  expect((await editor.imageBounds()).x).toBeGreaterThan(x)
  // The drag must only pan. If the pencil had painted as well, the marker would be shown.
  expect(await unappliedMarker(editor).count()).toBe(0)
})

test('a failure to apply the source bitmap keeps the painting', async () => {
  const { control } = running.service
  const editor = await openEditor(running, { size: SIZE })
  const read = async () => digest(await readRepairCanvas(editor, 'source'))
  await chooseRepairTool(editor, '橡皮擦')
  await editor.drag([400, 400], [600, 600])
  const first = await read()
  control.failNext({ ...SOURCE_REQUEST, status: 500, message: '服务繁忙。' })
  await editor.tool('应用位图编辑').click()
  await editor.alert.getByText('服务繁忙。').waitFor()
  await editor.tool('应用位图编辑').click()
  await editor.page.getByText('位图编辑已应用到原图。').waitFor()
  // Both attempts are recorded, the refused one too. Equal digests show that the retry sent the
  // same painting.
  expect(sentBitmaps(SOURCE_REQUEST)).toEqual([first, first])
  expect(await read()).toBe(first)

  await chooseRepairTool(editor, '铅笔')
  await editor.drag([600, 400], [400, 600])
  const second = await read()
  // The first apply reports an expired receipt and the second a bitmap that does not cover the
  // newest version. Neither may discard the stroke, so the canvas and the marker must stay.
  control.expireNextSourceApplication()
  await editor.tool('应用位图编辑').click()
  await editor.alert.getByText('位图应用回执已过期').waitFor()
  await editor.tool('应用位图编辑').click()
  await editor.alert.getByText('位图未覆盖最新版本').waitFor()
  expect(await read()).toBe(second)
  expect(await unappliedMarker(editor).count()).toBe(1)
})

test('a repair whose image fails to load is shown later, but not over newer strokes', async () => {
  const { control } = running.service
  const editor = await openSeparated()
  // Compares only the upper hex digit of each color channel, so 201a23ff passes as well as the
  // exact 211922ff. The alpha must be full.
  const isPainted = async (position: Position) =>
    /^2.1.2.ff$/.test(pixelAt(await readRepairCanvas(editor, 'clean'), position))
  await editor.page.getByText('背景图', { exact: true }).click()
  await chooseRepairTool(editor, '铅笔')
  await editor.drag([400, 600], [600, 700])
  control.failNext({ ...ASSET_REQUEST, status: 500 })
  // Holds the save until `release` is called, so that the test can choose the moment at which it
  // ends.
  const release = control.holdNext(SAVE_REQUEST)
  await editor.tool('应用位图编辑').click()
  await editor.alert.getByText('图片图层加载失败（500）。').waitFor()
  await editor.tool('重置位图编辑').click()

  // The save ends in the middle of a stroke.
  await editor.page.mouse.move(...(await editor.toClient([500, 800])))
  await editor.page.mouse.down()
  release()
  // The save is awaited while the button is still down. Releasing the mouse first would let the
  // stroke end before the repair could interfere with it.
  await editor.save()
  await editor.page.mouse.up()
  await unappliedMarker(editor).waitFor()
  // [500, 650] is the middle of the applied stroke and [500, 800] is the new one. The late repair
  // must not replace the canvas that is being painted on.
  expect([await isPainted([500, 650]), await isPainted([500, 800])]).toEqual([false, true])

  await editor.tool('重置位图编辑').click()
  // With the newer stroke gone, the canvas falls back to the applied repair rather than to the
  // image from before it.
  expect([await isPainted([500, 650]), await isPainted([500, 800])]).toEqual([true, false])
  await editor.page.getByText('重建图', { exact: true }).click()
  await expect.poll(() => editor.colorAt([500, 650])).toMatch(/^#2.1.2.$/)
})

test('a double click on apply during a slow save posts once', async () => {
  const editor = await openSeparated()
  const release = running.service.control.holdNext(SAVE_REQUEST)
  // The added text gives the editor something to save, and that save is the one held above.
  await editor.tool('快速加字').click()
  await editor.page.getByText('背景图', { exact: true }).click()
  await chooseRepairTool(editor, '铅笔')
  await editor.drag([400, 600], [600, 700])
  await editor.tool('应用位图编辑').dblclick()
  await editor.button('保存中…').waitFor()
  release()
  await unappliedMarker(editor).waitFor({ state: 'detached' })
  await editor.page.locator('.repair-brush-layer').waitFor()
  // The second click falls while the first apply still waits for the save, and must not queue
  // another request.
  expect(sentBitmaps(REPAIR_REQUEST)).toHaveLength(1)
  expect(await editor.alert.count()).toBe(0)
  // The live canvas was paused meanwhile. Its scaling may round the pencil's color.
  await editor.page.getByText('重建图', { exact: true }).click()
  await expect.poll(() => editor.colorAt([500, 650])).toMatch(/^#2.1.2.$/)
})
