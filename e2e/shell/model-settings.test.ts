/*
 * Exercises the settings for image models against a service that records its requests. One stored
 * profile is written before launch and points at that service. The tests run in order and build on
 * each other: the first renames the stored model, and the second finds it by the new name. `row`
 * and `press` address buttons by exact name, for models and actions alike.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

/**
 * Created here and not by the launch, because both `prepare` and the cleanup need the path.
 */
const userData = mkdtempSync(join(tmpdir(), 'orvanta-models-'))
let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService({
    userData,
    prepare({ apiUrl }) {
      // Tests have no key store, so store the key in the legacy base64 format.
      const studio = {
        id: 'studio',
        name: '工作室模型',
        baseUrl: apiUrl,
        modelId: '',
        encryptedApiKey: btoa('sk-secret-9f2c'),
        apiKeyEncoding: 'base64',
      }
      const store = { profiles: [studio], defaultProfileId: '' }
      writeFileSync(join(userData, 'image-model-profiles.json'), JSON.stringify(store))
    },
  })
  page = running.application.page
  await page.getByRole('link', { name: '模型配置' }).click()
  // `row` is declared further down, which works because this callback runs after the whole module
  // has loaded.
  await row('工作室模型').click()
})
afterAll(async () => {
  // The application has to end first, or it could still use or recreate files in the folder.
  await running?.close()
  rmSync(userData, { recursive: true, force: true })
})

const row = (name: string) => page.getByRole('button', { name, exact: true })
const press = (name: string) => row(name).click()
const keysSent = () =>
  running.service.control
    .requests({ path: '/v1/models' })
    .map(({ headers }) => headers.authorization)

test('a stored key is masked and works without being retyped', async () => {
  const key = page.getByLabel('API 密钥', { exact: true })
  // The mask shows just the last four characters, and the field itself stays empty, so the page
  // does not put the full key into the input.
  await expect.poll(() => key.getAttribute('placeholder')).toMatch(/\*9f2c$/)
  expect(await key.inputValue()).toBe('')

  await page.getByLabel('配置名称').fill('海报专用')
  // The list shows the new name before anything is saved.
  await row('海报专用').waitFor()
  await press('保存配置')
  await page.getByText('图片模型配置已保存。').waitFor()
  await press('检测连接')
  await page.getByText(/^连接成功，\d+ms。$/).waitFor()
  await press('获取列表')
  await press('poster-image-1')
  expect(await page.getByLabel('图片模型 ID').inputValue()).toBe('poster-image-1')
  // One request from the connection test and one from fetching the list, both with the stored key
  // although nobody typed it.
  expect(keysSent()).toEqual(['Bearer sk-secret-9f2c', 'Bearer sk-secret-9f2c'])
})

test("a slow connection test shows that it runs, and never another model's result", async () => {
  // Keeps the connection test pending, so that the user can switch models while it runs.
  const release = running.service.control.holdNext({ path: '/v1/models' })
  await press('海报专用')
  await press('检测连接')
  const spinner = row('检测连接').locator('.ov-spinner')
  await spinner.waitFor()
  await press('Gemini')
  await spinner.waitFor({ state: 'detached' })
  // The answer arrives while another model is shown. It has to appear under the model that asked
  // and leave the other one's result empty.
  release()
  await press('海报专用')
  await page.getByText(/^连接成功/).waitFor()
  await press('Gemini')
  expect(await page.locator('.image-models-result').textContent()).toBe('')
})

test('a new model saves only with a valid limit and can be deleted', async () => {
  await press('添加')
  await row('本机图片模型').waitFor()
  const limit = page.getByLabel('最大并发请求数')
  // An empty limit has to block the save, show the message and move the focus to this field.
  await limit.fill('')
  await page.getByLabel('配置名称').fill('备用模型')
  await press('保存配置')
  await page.getByText('最大并发请求数必须是正整数。').waitFor()
  expect(await limit.evaluate((field: HTMLInputElement) => field.matches(':focus'))).toBe(true)
  await limit.fill('2')
  await press('保存配置')

  // Asks the host through the bridge instead of reading the page, so it proves what was stored. An
  // entry looks like `备用模型 2`, the name followed by the limit.
  const names = () =>
    page.evaluate(async () => {
      const { profiles } = await window.orvantaDesktop!.models.listImageModelProfiles()
      return profiles.map(({ name, maxConcurrentRequests }) => `${name} ${maxConcurrentRequests}`)
    })
  await expect.poll(names).toContain('备用模型 2')
  await press('删除')
  await expect.poll(names).not.toContain('备用模型 2')
  await expect.poll(() => row('备用模型').count()).toBe(0)
  // The second click of a double click would delete the model that is selected next.
  await page.getByRole('button', { name: '删除' }).dispatchEvent('click', { detail: 2 })

  // The preset selected after the deletion is still there, so the click with `detail: 2` was
  // ignored.
  await expect.poll(() => page.getByLabel('配置名称').inputValue()).toBe('OpenAI')
  // Without that preset, no other model is selected.
  await press('删除')
  await expect.poll(() => row('删除').count()).toBe(0)
})

test('the enable switch reverts when the host rejects it, keeping the input', async () => {
  await press('添加')
  await row('本机图片模型').waitFor()
  const baseUrl = page.getByLabel('API 地址')
  // Plain HTTP to a remote host, which the host refuses when the switch tries to save it.
  await baseUrl.fill('http://elsewhere.example')
  await page.getByRole('switch').click()
  await page.getByRole('alert').getByText('图片模型地址只允许 HTTPS 远程地址').waitFor()
  expect(await page.getByRole('switch').isChecked()).toBe(false)
  // Only the switch goes back; the rejected address stays so that the user can correct it.
  expect(await baseUrl.inputValue()).toBe('http://elsewhere.example')
})
