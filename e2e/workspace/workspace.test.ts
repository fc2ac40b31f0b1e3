import { readdirSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ProjectSeed } from '../../local-service/control/seed-project'
import { TO_TEXT_END } from '../support/caret-keys'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService()
  page = running.application.page
})
afterAll(() => running?.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const composer = () => page.locator('.agent-composer textarea')

async function openProject(seed: ProjectSeed): Promise<string> {
  const { project } = running.service.control.seedProject(seed)
  await page.goto(new URL(`/agent?project_id=${project.id}`, page.url()).href)
  await composer().waitFor()
  return project.id
}

test('a brief leads to four images saved in a folder', async () => {
  const { control } = running.service
  await page.getByLabel('首页需求输入').fill('给柿饼礼盒做四张秋季主图，标题用“柿柿如意”。')
  await page.keyboard.press('Enter')
  await page.waitForURL(/project_id=/)
  const projectId = new URL(page.url()).searchParams.get('project_id')!
  // The questions collapse before the request reaches the service, so wait for the request: until
  // then there is no job to finish.
  const received = (action: 'answer' | 'skip') =>
    expect
      .poll(() => control.requests({ path: `/api/v2/projects/:id/clarification/${action}` }))
      .toHaveLength(1)

  control.finish(projectId)
  await button('选择 B：这组图主要用在哪里？').click()
  await button('选择 C：画面更偏哪种质感？').click()
  await button('选择 D：这组图主要用在哪里？').click()
  await page.keyboard.type('展架')
  expect(await composer().inputValue()).toBe(
    '这组图主要用在哪里？：展架\n画面更偏哪种质感？：国风纸艺',
  )
  await page.keyboard.press('Enter')
  await page.getByText('历史追问 · 已回答').waitFor()
  await received('answer')

  control.finish(projectId)
  await button('跳过追问').click()
  await page.getByText('历史追问 · 已跳过').waitFor()
  await received('skip')

  control.finish(projectId)
  await page.getByRole('tab', { name: '图 2' }).click()
  const prompt = page.getByLabel('图 2 图生图提示词')
  await prompt.press(TO_TEXT_END)
  await page.keyboard.type('墙面再亮一些。')
  // Undo in another field must leave the prompt alone.
  await composer().press('ControlOrMeta+z')
  expect(await button('生成图片').isDisabled()).toBe(true)
  await button('保存提示词').click()
  await page.getByText('全部已保存').waitFor()
  await button('生成图片').click()
  await page.getByText('正在排队').waitFor()

  const { project } = control.finish(projectId)
  expect(project.generation_manifest?.pages[1]?.prompt).toMatch(/墙面再亮一些。$/)
  await page.getByRole('heading', { name: '作品交付 · 4 张' }).waitFor()
  const shown = () =>
    page
      .locator('.delivery-rows img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter((image) => image.naturalWidth > 0))
  await expect.poll(async () => (await shown()).length).toBe(4)

  await button('下载全部').click()
  await page.getByText('已保存 4 张作品。').waitFor()
  expect(readdirSync(running.application.downloads)).toHaveLength(4)
})

test('the pane divider responds to mouse and keys and collapses a pane at the edge', async () => {
  await openProject({ state: 'delivered' })
  const divider = page.getByRole('separator', { name: '调整对话区域宽度' })
  const panel = (await page.locator('.agent-workspace-panels').boundingBox())!
  const chatWidth = async () => (await page.locator('.agent-main').boundingBox())?.width
  const dragTo = async (x: number) => {
    const box = (await divider.boundingBox())!
    await page.mouse.move(box.x + 4, 400)
    await page.mouse.down()
    await page.mouse.move(panel.x + x, 400, { steps: 4 })
  }

  await dragTo(600)
  await page.mouse.up()
  expect(await chatWidth()).toBe(600)
  await divider.press('ArrowLeft')
  expect(await chatWidth()).toBe(584)
  await divider.press('End')
  expect(await chatWidth()).toBe(panel.width - 400)
  await divider.press('Home')
  expect(await chatWidth()).toBe(410)

  await dragTo(150)
  await button('恢复预览区域').waitFor()
  await page.mouse.move(panel.x + 500, 400)
  await button('最大化预览区域').waitFor()
  expect(await chatWidth()).toBe(500)
  await page.mouse.move(panel.x + panel.width - 150, 400)
  await page.mouse.up()
  await button('显示作品').click()
  expect(await chatWidth()).toBeCloseTo(panel.width * 0.44, 0)
})

test('a late response for the previous project does not affect the open one', async () => {
  const { control } = running.service
  const first = await openProject({ state: 'questions', project: { name: '第一个' } })
  const { project: second } = control.seedProject({
    state: 'directions',
    project: { name: '第二个' },
  })
  await page.reload()
  const release = control.holdNext({ path: `/api/v2/projects/${first}/clarification/answer` })
  await composer().fill('用在门店')
  await page.keyboard.press('Enter')
  await page.getByRole('link', { name: /^第二个/ }).click()
  await page.getByText('方案就绪 · 待生成').waitFor()
  await composer().fill('给第二个的话')
  release()

  await expect
    .poll(() => page.getByRole('link', { name: /^第一个/ }).textContent())
    .toContain('未开始')
  expect(new URL(page.url()).searchParams.get('project_id')).toBe(second.id)
  expect(await composer().inputValue()).toBe('给第二个的话')
  expect(await page.getByText('方案就绪 · 待生成').count()).toBe(1)

  control.finish(first)
  const releaseUpload = control.holdNext({ method: 'POST', path: '/api/projects/:id/assets' })
  const file = { name: '产品.png', mimeType: 'image/png', buffer: Buffer.from('PNG') }
  await page.locator('.agent-composer input[type="file"]').setInputFiles(file)
  await page.getByText('上传中').waitFor()
  await page.getByRole('link', { name: /^第一个/ }).click()
  await composer().fill('给第一个的话')
  await expect.poll(() => button('发送消息').isEnabled()).toBe(true)
  releaseUpload()
})

test('a designer choice whose response was lost is not offered again', async () => {
  const { control } = running.service
  const projectId = await openProject({ state: 'designer_choice' })
  const path = `/api/v2/projects/${projectId}/designer-selection`
  control.dropNext({ path, when: 'after' })
  control.failNext({ path, status: 503 })
  // The page reads the project only after its questions have arrived.
  control.failNext({ path: `/api/v2/projects/${projectId}/runtime`, status: 503 })
  await button('使用这位设计师').first().click()
  await expect.poll(() => control.requests({ path })).toHaveLength(2)
  control.finish(projectId)
  await button('跳过追问').waitFor()
  expect(await button('使用这位设计师').count()).toBe(0)
  expect(await page.getByText('使用 苏小满 继续。').count()).toBe(0)
})

test('a late response to a rename keeps the images delivered since', async () => {
  const { control } = running.service
  const projectId = await openProject({ state: 'generating', project: { name: '冬季主图' } })
  const release = control.holdNext({ method: 'PATCH', path: `/api/projects/${projectId}` })
  const row = page.getByRole('listitem').filter({ hasText: '冬季主图' })
  await row.getByRole('button', { name: '编辑项目名称' }).click()
  await page.keyboard.type('冬至主图')
  await page.keyboard.press('Enter')
  await expect
    .poll(() => control.requests({ method: 'PATCH', path: `/api/projects/${projectId}` }))
    .toHaveLength(1)

  control.finish(projectId)
  const delivery = page.getByRole('heading', { name: '作品交付 · 4 张' })
  await delivery.waitFor()
  release()
  await page.getByRole('link', { name: /^冬至主图/ }).waitFor()
  // The conversation renders a moment after the sidebar.
  await page.evaluate(() => new Promise((done) => setTimeout(done, 200)))
  expect(await delivery.count()).toBe(1)
})

test('Escape keeps a typed size, and the project gets the size that is shown', async () => {
  const projectId = await openProject({ state: 'questions' })
  const { control } = running.service
  await page.getByRole('button', { name: /^图片规格/ }).click()
  await page.getByRole('radio', { name: '自定义' }).click()
  await page.getByRole('textbox', { name: '图片宽度' }).fill('1000')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /自定义，1000 x/ }).waitFor()
  const saved = () => control.requests({ method: 'PATCH', path: `/api/projects/${projectId}` })
  await expect.poll(() => saved().at(-1)?.body).toMatchObject({ image_width: 1000 })
})

test('the image count closes when the prompts lock it', async () => {
  const { control } = running.service
  const projectId = await openProject({ state: 'questions' })
  await button('跳过追问').click()
  const skip = { path: `/api/v2/projects/${projectId}/clarification/skip` }
  await expect.poll(() => control.requests(skip)).toHaveLength(1)
  await page.getByRole('button', { name: /^生成图片数量/ }).click()
  const count = page.getByRole('dialog', { name: '生成张数设置' })
  await count.waitFor()
  control.finish(projectId)
  await page.getByRole('button', { name: /不能修改图片张数$/ }).waitFor()
  expect(await count.count()).toBe(0)
})

test('a double click unlocks a prompt without generating its image', async () => {
  await openProject({ state: 'delivered' })
  await button('调整提示词').click()
  await button('重新生成图片').dispatchEvent('click', { detail: 2 })
  expect(await button('重新生成图片').isEnabled()).toBe(true)
})

test('an expired image shows a placeholder', async () => {
  await openProject({ state: 'delivered', expiredImages: 1 })
  await page.getByRole('img', { name: '封面主视觉，图片超过 30 天，已失效' }).waitFor()
  expect(await button('预览封面主视觉 · V1').isDisabled()).toBe(true)

  await button('查看图 1 版本 1').click()
  await page.getByText('作品暂时无法加载。').waitFor()
})

test('images that fail to load appear once the service recovers', async () => {
  // The selected image and a thumbnail.
  const image = { path: '/api/variants/:id/image' }
  for (let count = 0; count < 2; count++)
    running.service.control.failNext({ ...image, status: 503 })
  await openProject({ state: 'delivered' })
  const loaded = () =>
    page
      .locator('.artwork-image img, .delivery-rows img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter((image) => image.naturalWidth > 0))
  await expect.poll(async () => (await loaded()).length).toBe(5)
  await expect.poll(() => page.locator('.delivery-rows button:disabled').count()).toBe(0)
})

test('new messages scroll the conversation only when it is at the bottom', async () => {
  const projectId = await openProject({ state: 'generating', messages: 40 })
  const flow = page.locator('.agent-chat-flow')
  const fromEnd = () =>
    flow.evaluate((element) => element.scrollHeight - element.scrollTop - element.clientHeight)
  const delivered = (count: number) =>
    page.getByRole('heading', { name: `作品交付 · ${count} 张` }).waitFor()

  running.service.control.step(projectId)
  await delivered(1)
  expect(await fromEnd()).toBeLessThan(1)
  expect(await button('下载全部').isDisabled()).toBe(true)

  await flow.evaluate((element) => element.scrollTo(0, 0))
  running.service.control.step(projectId)
  await delivered(2)
  expect(await flow.evaluate((element) => element.scrollTop)).toBe(0)
  await button('跳转到最新消息').click()
  expect(await fromEnd()).toBeLessThan(1)
  expect(await button('跳转到最新消息').count()).toBe(0)
})

test('attachments that load late do not push the last message out of view', async () => {
  const { control } = running.service
  const png = PNG.sync.write(new PNG({ width: 1, height: 1 })).toString('base64')
  const assetId = await page.evaluate(async (base64) => {
    const file = { fileName: '产品.png', mimeType: 'image/png', assetType: 'product_image' }
    const uploaded = await window.orvantaDesktop!.assets.upload({ ...file, base64 })
    return (uploaded as { asset: { id: string } }).asset.id
  }, png)
  const release = control.holdNext({ path: '/api/projects/:id/assets' })
  await openProject({ state: 'intake', assetIds: [assetId], brief: '柿饼礼盒\n'.repeat(50) })
  await button('查看进度').waitFor()
  release()
  await page.getByAltText('产品.png').waitFor({ state: 'attached' })
  const flow = page.locator('.agent-chat-flow')
  expect(
    await flow.evaluate(
      ({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight,
    ),
  ).toBeLessThan(1)
})

test('a zoomed image pans on drag and opens the preview on click', async () => {
  await openProject({ state: 'delivered' })
  const image = button('预览作品 1')
  await expect.poll(() => button('放大作品').isEnabled()).toBe(true)
  const fitting = await button('适应作品').textContent()
  await button('放大作品').click()
  await button('放大作品').click()

  const before = (await image.boundingBox())!
  await page.mouse.move(1100, 400)
  await page.mouse.down()
  await page.mouse.move(1060, 340, { steps: 3 })
  await page.mouse.up()
  const after = (await image.boundingBox())!
  expect([after.x - before.x, after.y - before.y]).toEqual([-40, -60])
  expect(await page.getByRole('dialog').count()).toBe(0)

  await page.mouse.down()
  await page.mouse.move(1062, 341)
  await page.mouse.up()
  await page.getByRole('dialog', { name: '候选图预览' }).waitFor()
  await page.keyboard.press('Escape')
  await button('查看图 1 版本 1').click()
  await expect.poll(() => button('适应作品').textContent()).toBe(fitting)
})

test('the mouse wheel scrolls through all versions', async () => {
  await openProject({ state: 'delivered', imageCount: 8 })
  await button('查看图 8 版本 1').hover()
  await page.mouse.wheel(0, -3000)
  const first = button('查看图 1 版本 1')
  await expect.poll(async () => (await first.boundingBox())!.x).toBeGreaterThan(700)
})

test('in a single-pane layout the selected image replaces the conversation', async () => {
  await openProject({ state: 'delivered' })
  await page.locator('.desktop-main').evaluate((main) => {
    main.style.maxWidth = '700px'
  })
  await button('查看候选图 2').click()
  await button('查看图 3 版本 1').click()
  await button('预览作品 1').waitFor()
  await page.getByRole('radio', { name: '对话' }).click()
  await composer().waitFor()
})
