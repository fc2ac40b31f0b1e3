import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AnnotationSnapshot } from '../../renderer/workspace/annotations/image-annotation'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

const ON_SERVICE = { path: '/api/v2/variants/:id/revise' }
const ON_OWN_MODEL = { path: '/v1/images/edits' }

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService({ deviceScaleFactor: 2 })
  page = running.application.page
})
afterAll(() => running?.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const image = () => page.getByAltText('待批注候选图')
const sent = () =>
  running.service.control
    .requests(ON_SERVICE)
    .map(({ body }) => body as { feedback: string; annotation_snapshot?: AnnotationSnapshot })

async function reviseImage({ imageCount = 1, number = 1 } = {}): Promise<string> {
  const { control } = running.service
  const { project } = control.seedProject({ state: 'delivered', imageCount })
  control.clearRequests()
  // Forgets the model that an earlier test selected.
  await page.evaluate(() => localStorage.clear())
  await page.goto(new URL(`/agent?project_id=${project.id}`, page.url()).href)
  await button(`查看图 ${number} 版本 1`).click()
  await button('修改图片').click()
  await page.locator('.annotation-marks').waitFor()
  return project.id
}

/** `x` and `y` are fractions of the image's size. */
async function drawArrowTo(x: number, y: number, note: string): Promise<void> {
  const { width, height, ...corner } = (await image().boundingBox())!
  const tip = { x: corner.x + x * width, y: corner.y + y * height }
  await page.mouse.move(tip.x - 80, tip.y - 60)
  await page.mouse.down()
  await page.mouse.move(tip.x, tip.y, { steps: 3 })
  await page.mouse.up()
  await page.keyboard.insertText(note)
}

test('each revision starts from the version that the previous one produced', async () => {
  const { control } = running.service
  const projectId = await reviseImage({ imageCount: 4 })
  await page.keyboard.insertText('标题改成“柿子熟了”')
  // The second click lands on another image's thumbnail.
  await button('发送消息').dblclick({ delay: 50 })
  await page.getByText('正在排队').waitFor()
  expect(sent()).toEqual([{ feedback: '标题改成“柿子熟了”' }])
  await page.getByRole('button', { name: '查看图 1 版本 1', pressed: true }).waitFor()

  const variants = control.finish(projectId).project.variants
  await page.getByText('第 1 轮图片修改').waitFor()
  await page.getByRole('button', { name: '查看图 1 版本 2', pressed: true }).waitFor()
  await button('修改图片').click()
  await page.locator('.annotation-marks').waitFor()
  await page.keyboard.insertText('再亮一些')
  await page.keyboard.press('Enter')
  await expect.poll(() => sent().length).toBe(2)
  expect(control.requests(ON_SERVICE)[1]?.path).toContain(variants.at(-1)!.id)
})

test('closing a revision restores the selected image, the layout and the focus', async () => {
  running.service.control.seedProject({ state: 'delivered', project: { name: '另一个' } })
  await reviseImage({ imageCount: 2 })
  await page.getByRole('link', { name: /^另一个/ }).click()
  await button('查看图 3 版本 1').click()
  await page.goBack()
  await button('关闭批注修改').click()
  await page.getByRole('button', { name: '查看图 1 版本 1', pressed: true }).waitFor()
  const focused = () =>
    page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent)
  expect(await focused()).toBe('补充信息或修改意见')
  const divider = page.getByRole('separator', { name: '调整对话区域宽度' })
  await divider.press('Home')
  await button('修改图片').click()
  await button('关闭批注修改').click()
  expect((await page.locator('.agent-main').boundingBox())?.width).toBe(410)

  await button('最大化预览区域').click()
  await button('修改图片').click()
  await button('关闭批注修改').click()
  await button('恢复预览区域').waitFor()
  expect(await focused()).toBe('修改图片')
})

test('the annotation snapshot keeps the arrow tip on the same image pixels', async () => {
  await reviseImage()
  // The point is inside the headline, where a two-pixel shift changes the sampled colors.
  const [x, y] = [0.87, 0.1]
  const sampleYs = [8, 16, 24, 32, 40, 48].map((below) => y + below / 1152)
  await drawArrowTo(x, y, '改成金色')
  const pointedAt = await image().evaluate(
    (image: HTMLImageElement, { x, sampleYs }) => {
      const { naturalWidth: width, naturalHeight: height } = image
      const context = new OffscreenCanvas(width, height).getContext('2d')!
      context.drawImage(image, 0, 0)
      return sampleYs.map((y) => context.getImageData(x * width, y * height, 1, 1).data[0]!)
    },
    { x, sampleYs },
  )
  await button('发送消息').click()
  await expect.poll(() => sent().length).toBe(1)

  const { data_url: url, image_rect: rect } = sent()[0]!.annotation_snapshot!
  const { width, data } = PNG.sync.read(Buffer.from(url.split(',')[1]!, 'base64'))
  const shown = sampleYs.map((y) => {
    const row = Math.floor(rect.y + y * rect.height)
    return data[(row * width + Math.floor(rect.x + x * rect.width)) * 4]!
  })
  expect(Math.max(...shown.map((red, index) => Math.abs(red - pointedAt[index]!)))).toBeLessThan(50)
})

async function reviseImageWith(model: string): Promise<void> {
  const { apiUrl: baseUrl } = running.service
  const own = { id: 'studio', name: '工作室图片模型', baseUrl, modelId: 'poster-image-1' }
  await page.evaluate((profile) => window.orvantaDesktop!.models.saveImageModelProfile(profile), {
    ...own,
    enabled: true,
  })
  await reviseImage()
  await button('默认模型').click()
  await page.getByRole('menuitemradio', { name: model }).click()
}

test('a revision that fails does not take the focus from a project name', async () => {
  const { control } = running.service
  await reviseImageWith('工作室图片模型')
  const release = control.holdNext({ path: '/api/variants/:id/image' })
  control.failNext({ ...ON_OWN_MODEL, status: 400 })
  await page.getByLabel('补充信息或修改意见').fill('整体亮一些')
  await button('发送消息').click()
  await button('编辑项目名称').first().click()
  release()
  await page.getByRole('region', { name: '图片批注修改' }).getByRole('alert').waitFor()
  await page.keyboard.insertText('冬季主图')
  expect(await page.getByLabel('补充信息或修改意见').inputValue()).toBe('整体亮一些')
})

test.each([
  ['默认模型', ON_SERVICE],
  ['工作室图片模型', ON_OWN_MODEL],
])('a revision that %s rejects is restored and can be resent', async (model, call) => {
  const { control } = running.service
  await reviseImageWith(model)
  const feedback = page.getByLabel('补充信息或修改意见')
  await feedback.fill('整体亮一些')
  await drawArrowTo(0.5, 0.7, '再红一点')

  control.failNext({ ...call, status: 400 })
  await button('发送消息').click()
  await page.getByRole('region', { name: '图片批注修改' }).getByRole('alert').waitFor()
  expect(await feedback.inputValue()).toBe('整体亮一些')
  expect(await page.getByLabel('批注 1 内容').inputValue()).toBe('再红一点')

  await button('发送消息').click()
  await page.getByText('按图中批注修改。整体亮一些').waitFor()
  await expect.poll(() => control.requests(call).length).toBe(2)
})

test('the composer stops wrapping only while it holds an extremely long word', async () => {
  await reviseImage()
  const composer = page.getByLabel('补充信息或修改意见')
  const overflows = () => composer.evaluate((field) => field.scrollWidth > field.clientWidth)
  await composer.fill('ب'.repeat(20_000))
  expect(await overflows()).toBe(true)
  await composer.fill('柿'.repeat(20_000))
  expect(await overflows()).toBe(false)
})

// Wrapping such a word naively takes many seconds per layout, so a regression hits the timeout.
test('a project stays usable after a revision of 300,000 letters without a space', async () => {
  const projectId = await reviseImage()
  const feedback = 'AV'.repeat(75_000) + 'ب'.repeat(150_000)
  await page.getByLabel('补充信息或修改意见').fill(feedback)
  await button('发送消息').click()
  await page.getByText('正在排队').waitFor()

  running.service.control.finish(projectId)
  await page.reload()
  await page.getByText('第 1 轮图片修改').waitFor()
  for (const toggle of ['收起作品', '显示作品', '收起作品', '显示作品'])
    await button(toggle).click()
  expect((await page.locator('.user-bubble p').last().textContent()) === feedback).toBe(true)
})
