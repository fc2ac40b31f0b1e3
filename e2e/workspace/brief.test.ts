import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService()
  page = running.application.page
})
afterAll(() => running?.close())

beforeEach(async () => {
  await page.goto(new URL('/index', page.url()).href)
  await page.getByRole('button', { name: '选择设计师，当前：青禾' }).waitFor()
})

const brief = () => page.getByLabel('首页需求输入')

const DOT = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

function attach(names: string[]): Promise<void> {
  const files = names.map((name) => ({ name, mimeType: 'image/png', buffer: DOT }))
  return page.locator('input[type=file]').setInputFiles(files)
}

test('Enter does not submit during IME composition', async () => {
  const keyboard = await page.context().newCDPSession(page)
  await brief().focus()
  await keyboard.send('Input.imeSetComposition', {
    text: 'shiliu',
    selectionStart: 6,
    selectionEnd: 6,
  })
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', code: 'Enter' })
  await keyboard.send('Input.insertText', { text: '石榴礼盒' })
  await page.keyboard.press('Alt+Enter')
  await page.keyboard.type('4')
  expect(await brief().inputValue()).toBe('石榴礼盒\n4')
  expect(new URL(page.url()).pathname).toBe('/index')
})

test('a failed upload is reported by name and the other files still upload', async () => {
  const { control } = running.service
  control.clearRequests()
  control.failNext({ method: 'POST', path: '/api/assets', status: 500 })
  await attach(['礼盒.png', '柿饼.png', '内衬.png'])

  const error = page.getByText('上传失败：礼盒.png，服务暂时不可用，请稍后重试。')
  await error.waitFor()
  const images = page.getByRole('list', { name: '已上传素材' }).locator('img')
  const shown = () =>
    images.evaluateAll((images: HTMLImageElement[]) =>
      images.filter((image) => image.naturalWidth > 0).map((image) => image.alt),
    )
  await expect.poll(shown).toEqual(['柿饼.png', '内衬.png'])
  expect(await error.count()).toBe(1)

  await attach(['礼盒.png'])
  await error.waitFor({ state: 'detached' })
})

test('an unsent brief is still there after a look at a project and a reload', async () => {
  running.service.control.seedProject({ state: 'delivered', project: { name: '秋季主图' } })
  await page.reload()
  await brief().fill('石榴礼盒')
  await page.getByRole('link', { name: /^秋季主图/ }).click()
  await page.getByRole('button', { name: '修改图片', exact: true }).waitFor()
  await page.getByRole('link', { name: '新建项目' }).click()
  expect(await brief().inputValue()).toBe('石榴礼盒')
  await page.reload()
  await brief().waitFor()
  expect(await brief().inputValue()).toBe('石榴礼盒')
})

test('a disabled model falls back to the default model', async () => {
  const saveModel = (enabled: boolean) =>
    page.evaluate(
      (enabled) =>
        window.orvantaDesktop!.models.saveImageModelProfile({
          id: 'studio',
          name: '工作室图片模型',
          baseUrl: 'http://127.0.0.1:9',
          modelId: 'studio-image-2',
          enabled,
        }),
      enabled,
    )
  await saveModel(true)
  await page.reload()
  await page.getByRole('button', { name: '默认模型' }).click()
  await page.getByRole('menuitemradio', { name: '工作室图片模型' }).click()
  await page.reload()
  await page.getByRole('button', { name: '工作室图片模型' }).waitFor()

  await saveModel(false)
  await page.reload()
  await page.getByRole('button', { name: '默认模型' }).waitFor()
  const stored = () => page.evaluate(() => localStorage['orvanta.desktop.agent.modelChoice'])
  expect(await stored()).toBe('server')
})

test('a new project keeps the default size that the home page showed', async () => {
  const size = page.getByRole('button', { name: /^图片规格/ })
  const shown = await size.textContent()
  await brief().fill('石榴礼盒')
  await brief().press('Enter')
  await page.waitForURL(/project_id=/)
  await page.getByText('正在排队').waitFor()
  expect(await size.textContent()).toBe(shown)
})

test('the user can go on typing after sending the brief, and after a reload', async () => {
  await brief().fill('石榴礼盒')
  await brief().press('Enter')
  await page.waitForURL(/project_id=/)
  await page.keyboard.type('要喜庆')
  await page.reload()
  await page.locator('textarea:focus').waitFor()
  await page.keyboard.type('，红色')
  expect(await page.getByLabel('补充信息或修改意见').inputValue()).toBe('要喜庆，红色')
})

test('the workspace submits the options chosen on the home page', async () => {
  const { control } = running.service
  control.clearRequests()
  await page.getByRole('button', { name: /^选择设计师/ }).click()
  await page.getByRole('searchbox', { name: '搜索设计师' }).fill('墨')
  await page.getByRole('button', { name: '墨白' }).click()
  await attach(['礼盒.png'])
  await page.getByRole('button', { name: /^图片规格/ }).click()
  await page.getByRole('radio', { name: '2K' }).click()
  await page.getByRole('radio', { name: '4:5' }).click()
  await page.getByRole('textbox', { name: '图片宽度' }).fill('99999')
  await page.getByRole('button', { name: /^生成图片数量/ }).click()
  await page.getByRole('slider').fill('3')
  await brief().fill('  石榴礼盒的秋季主图  ')
  await brief().press('Enter')

  const sent = () => control.requests({ path: '/api/v2/projects/from-brief' })
  await expect.poll(() => sent().length, { timeout: 10_000 }).toBe(1)
  expect(sent()[0]!.body).toMatchObject({
    brief: '石榴礼盒的秋季主图',
    designer_id: 'mobai',
    target_image_count: 3,
    image_resolution_tier: '2K',
    image_aspect_ratio: 'custom',
    image_width: 8192,
    image_height: 2240,
    asset_ids: [expect.stringMatching(/^asset/)],
  })
})
