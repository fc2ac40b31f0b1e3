/*
 * Makes the service or the page fail on purpose and checks that the user can go on. The tests
 * share one window, one user and one seeded project, and `control` sets up each fault before the
 * step that meets it. Each test first opens the home page anew, which drops what the previous one
 * changed in the page's memory.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService({
    prepare: ({ control }) => {
      control.seedProject({ state: 'delivered', imageCount: 1, project: { name: '秋季主图' } })
    },
  })
  page = running.application.page
})
afterAll(() => running?.close())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const projectLink = () => page.getByRole('link', { name: '秋季主图' })
const openHome = () => page.goto(new URL('/index', page.url()).href)

test('a user with a malformed name can still work', async () => {
  const { control } = running.service
  // The cast gets a number past the type, to imitate bad data from the service. The name is put
  // back below because later tests use the same user.
  control.changeUser({ display_name: 7 as never })
  await openHome()
  await page.getByLabel('首页需求输入').waitFor()
  control.changeUser({ display_name: '林晓舟' })
})

test('a page that crashes offers a retry and leaves the sidebar usable', async () => {
  await openHome()
  await page.evaluate(() => {
    // Only the workspace calls `toSorted` while rendering.
    Array.prototype.toSorted = () => {
      throw new Error('broken')
    }
  })
  await projectLink().click()
  await page.getByText('页面出现异常，请重试。').waitFor()
  await page.getByRole('link', { name: '新建项目' }).click()
  await page.getByLabel('首页需求输入').waitFor()

  await projectLink().click()
  await button('重试').click()
  await button('修改图片').waitFor()
})

// Two requests per query attempt and two attempts make four drops, so the request after the click
// on the reconnect button is the first to get through.
test('an unreachable service does not count as signed out', async () => {
  // The client retries a dropped GET once, and so does the query.
  for (let attempt = 0; attempt < 4; attempt++)
    running.service.control.dropNext({ path: '/api/me' })
  await openHome()
  await button('重新连接').waitFor()
  expect(new URL(page.url()).pathname).toBe('/index')

  await button('重新连接').click()
  await projectLink().waitFor()
})

test('an expired session leads to the login page and keeps what was typed', async () => {
  const { control } = running.service
  await openHome()
  await projectLink().click()
  const composer = page.getByLabel('补充信息或修改意见')
  await composer.fill('标题大一点')
  // The fault is set for the message, so the session appears to expire only at the moment of
  // sending, when there is text to lose.
  control.failNext({ path: '/api/projects/:id/messages', status: 401 })
  // After a single failure the login page could be gone again before the test sees it.
  for (let count = 0; count < 3; count++) control.failNext({ path: '/api/me', status: 401 })
  await composer.press('Enter')
  await button('登录').waitFor()

  // The login page notices the new session and returns to the project.
  await composer.waitFor()
  expect(await composer.inputValue()).toBe('标题大一点')
})

test('signing out clears the cached project list and the unsent brief', async () => {
  await openHome()
  await projectLink().waitFor()
  await page.getByLabel('首页需求输入').fill('石榴礼盒')
  const recovery = 'orvanta.desktop.update.recovery-draft'
  // Plants a stored recovery draft, which signing out has to remove along with the visible data.
  await page.evaluate((key) => localStorage.setItem(key, '{}'), recovery)
  const errors: Error[] = []
  page.on('pageerror', (error) => errors.push(error))
  // With the session left intact, the login page signs in again without reloading the page.
  await page.evaluate(() => {
    window.orvantaDesktop!.auth.logoutDesktop = async () => ({ ok: true })
  })
  const { control } = running.service
  // Holding the user request keeps the login page on screen; otherwise the intact session could
  // end it before the checks.
  const releaseUser = control.holdNext({ path: '/api/me' })
  await button('打开账号菜单').click()
  await page.getByRole('menuitem', { name: '退出登录' }).click()
  await button('登录').waitFor()
  expect(await page.evaluate((key) => localStorage.getItem(key), recovery)).toBeNull()

  // With the new list held back, a project link could come only from the old cache. Without the
  // hold, the fresh answer would show the same link and hide the difference.
  const releaseProjects = control.holdNext({ path: '/api/projects' })
  releaseUser()
  await page.getByText('我的项目').waitFor()
  expect(await projectLink().count()).toBe(0)
  releaseProjects()
  expect(await page.getByLabel('首页需求输入').inputValue()).toBe('')
  expect(errors).toEqual([])
})
