import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ProjectSeed } from '../../local-service/control/seed-project'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService

beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

const button = (name: string) => running.application.page.getByRole('button', { name, exact: true })
const text = (words: string) => running.application.page.getByText(words).waitFor()
const prompts = () =>
  running.service.control
    .requests({ path: '/v1/images/generations' })
    .map(({ body }) => (body as { prompt: string }).prompt)

async function openProject(name: string, seed?: Partial<ProjectSeed>): Promise<void> {
  running.service.control.seedProject({ state: 'directions', ...seed, project: { name } })
  const { page } = running.application
  await page.reload()
  await page.getByRole('link', { name: new RegExp(`^${name}`) }).click()
}

test("a new model generates a project's images and revises one", async () => {
  const { page } = running.application
  await page.getByRole('link', { name: '模型配置' }).click()
  await button('添加').click()
  await page.getByLabel('API 地址').fill(running.service.apiUrl)
  await button('获取列表').click()
  await button('poster-image-1').click()
  await page.getByRole('switch').click()
  await page.locator('.image-models-enabled').waitFor()

  await openProject('秋季主图')
  await button('默认模型').click()
  await page.getByRole('menuitemradio', { name: '本机图片模型' }).click()
  const release = running.service.control.holdNext({ path: '/v1/images/generations' })
  await button('生成图片').click()
  await button('查看进度').click()
  release()
  await text('本机图片已生成并保存到本地。')
  expect(new Set(prompts()).size).toBe(4)

  await button('预览图 4 · V1').click()
  await button('下载').click()
  await text('图片已保存。')
  await button('修改图片').click()
  running.service.control.failNext({ path: '/v1/images/edits', status: 500 })
  const remark = page.getByPlaceholder('描述这张图片需要修改的内容')
  await remark.fill('标题改成“柿子熟了”')
  await remark.press('Enter')
  await page.getByRole('alert').waitFor()
  await remark.press('Enter')
  await text('第 1 轮图片修改')
  await button('预览图 4 · V2').waitFor()
  expect(await button('重试未完成图片').getAttribute('data-variant')).not.toBe('primary')
})

test('the button that cancels a queued revision appears in view', async () => {
  const { application, service } = running
  service.control.change({ capabilities: { max_concurrent_image_requests: 1 } })
  await openProject('占用队列', { imageCount: 1 })
  const release = service.control.holdNext({ path: '/v1/images/generations' })
  await button('生成图片').click()
  await text('正在生成图片')
  await openProject('排队修改', { state: 'delivered', imageCount: 1 })
  await button('修改图片').click()
  await application.page.getByPlaceholder('描述这张图片需要修改的内容').fill('再亮一些')
  await application.page.keyboard.press('Enter')
  await button('取消等待图片').waitFor()
  const fromEnd = await application.page
    .locator('.agent-chat-flow')
    .evaluate((element) => element.scrollHeight - element.scrollTop - element.clientHeight)
  expect(fromEnd).toBeLessThan(1)
  release()
  await text('第 1 轮图片修改')
})

test('a double click on the retry cancels none of the images', async () => {
  const { application, service } = running
  service.control.change({ capabilities: { max_concurrent_image_requests: 1 } })
  for (let image = 0; image < 2; image += 1) {
    service.control.failNext({ path: '/v1/images/generations', status: 400 })
  }
  await openProject('双击重试', { imageCount: 2 })
  await button('生成图片').click()
  const { x, y, width, height } = (await button('重试未完成图片').boundingBox())!
  const release = service.control.holdNext({ path: '/v1/images/generations' })
  const { mouse } = application.page
  await mouse.click(x + width / 2, y + height / 2)
  await button('取消等待图片').waitFor()
  await mouse.down({ clickCount: 2 })
  await mouse.up({ clickCount: 2 })
  release()
  await text('本机图片已生成并保存到本地。')
})

test('a request interrupted by a kill is resent only when the user asks', async () => {
  const { application, service } = running
  service.control.change({ capabilities: { max_concurrent_image_requests: 1 } })
  await openProject('冬季主图')
  service.control.clearRequests()
  service.control.holdNext({ path: '/v1/images/generations' })
  await button('生成图片').click()
  await expect.poll(prompts).toHaveLength(1)

  await application.kill()
  await application.restart()
  await application.page.getByRole('link', { name: /^冬季主图/ }).click()
  await text('待确认 1 张 · 已暂停 3 张')
  await button('生成图片').click()
  await text('请在本机图片任务中继续或重试未完成图片，成功图片会保留。')
  await button('继续等待任务').click()
  await text('已完成 3 张 · 待确认 1 张')
  await text('部分请求结果待确认')
  expect(new Set(prompts()).size).toBe(4)
  expect(prompts()).toHaveLength(4)

  await button('生成图片').click()
  await text('本机图片已生成并保存到本地。')
  await text('部分请求结果待确认')
  expect(prompts()).toHaveLength(8)
  const reports = service.control.requests({ path: '/api/projects/:id/local-generation/complete' })
  expect(reports.map(({ body }) => body)).toMatchObject([{ local_image_count: 4 }])
})
