/*
 * Checks the export of a selected image in the running application: where its action bar sits,
 * what is locked meanwhile, how failures are reported and which pixels the files hold. One
 * application serves all the tests, and each opens a newly seeded document in it. Where files are
 * needed, `exportFile` drives the menu and returns the downloaded bytes, which are decoded here
 * and compared with the source.
 */
import { randomFillSync } from 'node:crypto'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { differingShare } from '../../layer-editor/testing/read-psd'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'
import { RED_AVIF } from '../support/red-avif'
import { openEditor } from './editor-driver'
import { decodeJpeg, exportFile } from './export-driver'

const SIZE = { width: 400, height: 400 }

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('the action bar stays above the selected image, and its menu is dismissed', async () => {
  const editor = await openEditor(running, { size: SIZE, separated: true, nodes: [] })
  const { page } = editor
  const expectBarAboveImage = (name: string) =>
    expect
      .poll(async () => {
        const bar = (await page.getByRole('group', { name }).boundingBox())!
        const image = await editor.imageBounds()
        const offCenter = bar.x + bar.width / 2 - (image.x + image.width / 2)
        // The distance of the bar from its expected place: centered on the image and 10 pixels
        // above it. One pixel off center with a gap of 11 gives hypot(1, 1), about 1.41, which
        // still passes.
        return Math.hypot(offCenter, image.y - (bar.y + bar.height) - 10)
      })
      .toBeLessThan(1.5)

  await editor.selectRow('无字背景')
  await expectBarAboveImage('重建图图片操作')
  await editor.selectRow('原图')
  await expectBarAboveImage('原图图片操作')
  await editor.button('缩小画布').click()
  await expectBarAboveImage('原图图片操作')
  await editor.button('全屏显示').click()
  await expectBarAboveImage('原图图片操作')

  const trigger = editor.button('导出')
  const dismissals = [
    () => page.keyboard.press('Escape'),
    () => trigger.click(),
    () => page.getByText('已保存到云端').click(),
  ]
  for (const dismiss of dismissals) {
    await trigger.click()
    await page.getByRole('menu').waitFor()
    await dismiss()
    // The next round's click on the trigger would close a menu that is still open, so each round
    // ends with the menu gone.
    await page.getByRole('menu').waitFor({ state: 'detached' })
  }
})

test('a running export locks the editor, and a failed one says why', async () => {
  const { control } = running.service
  const request = { method: 'POST', path: '/api/v2/layer-documents/:id/exports' }
  const editor = await openEditor(running, { size: SIZE })
  await editor.click([5, 5])

  const release = control.holdNext(request)
  // Not awaited yet: the export cannot end before `release` is called, and the checks below need
  // it running.
  const exported = exportFile(running.application, 'png')
  // The button gets this name only once the export runs, and `isDisabled` waits for it, so the two
  // checks that follow can look at once.
  expect(await editor.button('导出中…').isDisabled()).toBe(true)
  expect(await editor.tool('矩形').isDisabled()).toBe(true)
  expect(await editor.button('AI 图层分离 20').isDisabled()).toBe(true)
  release()
  await exported

  control.failNext({ ...request, status: 507, message: '存储空间不足。' })
  await editor.button('导出').click()
  await editor.page.getByRole('menuitem', { name: '导出 JPG 图片' }).click()
  await editor.alert.getByText('存储空间不足。').waitFor()

  const browser = await editor.page.context().browser()!.newBrowserCDPSession()
  // Here the service answers normally and the browser refuses the file, so this failure arises
  // after the export request, unlike the 507 above.
  await browser.send('Browser.setDownloadBehavior', { behavior: 'deny' })
  await editor.button('导出').click()
  await editor.page.getByRole('menuitem', { name: '导出 PSD 文件' }).click()
  await editor.alert.getByText('文件保存失败').waitFor()
  await browser.send('Browser.setDownloadBehavior', { behavior: 'default' })
  await exportFile(running.application, 'psd')
  await editor.page.getByText('已保存。').waitFor()
  expect(await editor.button('导出').isEnabled()).toBe(true)
})

test('a PNG keeps pixels and transparency, and a JPG is white behind them', async () => {
  const source = new PNG({ width: 300, height: 200 })
  // Two transparent rows of JPEG blocks, one half-transparent pixel, then opaque noise.
  const translucent = 32 * source.width * 4
  randomFillSync(source.data, translucent)
  // Starts at the alpha byte of the first noise pixel and steps by whole pixels. The noise starts
  // at byte 32 * 300 * 4 = 38400, so the first alpha is byte 38403.
  for (let alpha = translucent + 3; alpha < source.data.length; alpha += 4) source.data[alpha] = 255
  // Must follow the loop, which would raise this pixel's alpha from 85 to 255.
  source.data.set([255, 0, 102, 85], translucent)
  const image = `data:image/png;base64,${PNG.sync.write(source).toString('base64')}`
  const editor = await openEditor(running, { image })
  await editor.click([5, 5])

  const png = PNG.sync.read((await exportFile(running.application, 'png')).bytes)
  expect([png.width, png.height, differingShare(png.data, source.data, 0)]).toEqual([300, 200, 0])
  const { bytes } = await exportFile(running.application, 'jpg')
  // The first pixel is transparent in the source. Its JPEG block holds no noise, so lossy
  // compression cannot tint the expected white.
  expect((await decodeJpeg(editor.page, bytes)).subarray(0, 4)).toEqual(Buffer.alloc(4, 255))
})

test('an AVIF image in a file named .jpg is drawn and exported', async () => {
  const editor = await openEditor(running, { image: `data:image/jpeg;base64,${RED_AVIF}` })
  await editor.click([5, 5])
  const { data } = PNG.sync.read((await exportFile(running.application, 'png')).bytes)
  // A precision of -1 accepts a difference below 10 / 2 = 5, so 251 passes for 255 and 4 for 0,
  // which leaves room for lossy color conversion.
  const red = [255, 0, 0, 255].map((channel) => expect.closeTo(channel, -1))
  expect([...data.subarray(0, 4)]).toEqual(red)
})
