/*
 * Runs the built application against a local service and checks that a project can be renamed in
 * its row and that Back leads out of the layer editor. Both tests share one application, page and
 * service, and the first project is seeded before the application starts. The rename test compares
 * what the page shows with the PATCH requests that the service recorded, so a save too many or too
 * few is noticed.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService({
    prepare: ({ control }) => {
      control.seedProject({ state: 'questions', project: { name: '秋季主图' } })
    },
  })
  page = running.application.page
})
afterAll(() => running?.close())

const edit = () => page.getByRole('button', { name: '编辑项目名称' })
const field = () => page.getByLabel('项目名称', { exact: true })

test('a project is renamed in its row', async () => {
  const { control } = running.service
  const sent = () => control.requests({ method: 'PATCH', path: '/api/projects/:id' })
  // The second click of a double click must not save.
  await edit().dblclick()
  // A blank name must show the message without a request. The count of one after the next save
  // covers this.
  await field().fill('  ')
  await field().press('Enter')
  await page.getByText('项目名称不能为空。').waitFor()

  // Must be set before Enter sends the request. It fails one save, the field becomes enabled again
  // with its text kept, and the button sends the same name a second time.
  control.failNext({ method: 'PATCH', path: '/api/projects/:id', status: 500 })
  await field().fill('柿柿如意')
  await field().press('Enter')
  await expect.poll(() => sent().length).toBe(1)
  await expect.poll(() => field().isEnabled()).toBe(true)
  await page.getByRole('button', { name: '保存项目名称' }).click()
  const link = page.getByRole('link', { name: /^柿柿如意/ })
  await expect.poll(() => link.evaluate((it) => it === document.activeElement)).toBe(true)
  await expect.poll(() => page.getByRole('alert').count()).toBe(0)
  expect(sent().map(({ body }) => body)).toEqual([{ name: '柿柿如意' }, { name: '柿柿如意' }])

  const url = page.url()
  await edit().click()
  // Enter on an unchanged name closes the field and sends nothing, so the count stays at two.
  await field().press('Enter')
  await edit().waitFor()
  expect(sent()).toHaveLength(2)

  // An input method's Enter confirms the word and not the name.
  await edit().click()
  // The DevTools protocol can open a composition, which ordinary key presses do not. Enter arrives
  // while "shi" is still being composed, and the field must stay open to receive the final
  // character.
  const keyboard = await page.context().newCDPSession(page)
  const text = 'shi'
  await keyboard.send('Input.imeSetComposition', { text, selectionStart: 3, selectionEnd: 3 })
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', code: 'Enter' })
  await keyboard.send('Input.insertText', { text: '柿' })
  expect(await field().inputValue()).toBe('柿')
  await field().press('Escape')
  expect(sent()).toHaveLength(2)
  // None of the clicks and keys since `url` was read may have followed the row's link.
  expect(page.url()).toBe(url)
})

test('Back leaves the layer editor and skips its entry route', async () => {
  const { project } = running.service.control.seedProject({ state: 'delivered' })
  await page.goto(new URL('/models', page.url()).href)
  await page.getByRole('link', { name: /已交付$/ }).click()
  await page.getByRole('button', { name: '图层编辑' }).click()
  // The lookahead refuses the entry route: `/agent/layer-editor/open` does not match, so this
  // waits until the editor has moved on to its final address.
  await page.waitForURL(/\/agent\/layer-editor\/(?!open)/)
  // In a wide window the editor hides the shell's Back button.
  await page.setViewportSize({ width: 760, height: 700 })

  const back = page.getByRole('button', { name: '返回', exact: true })
  await back.click()
  await page.waitForURL(`**/agent?project_id=${project.id}`)
  await back.click()
  await page.waitForURL('**/models')
  // history.back() would now return to the pages just left.
  expect(await back.isDisabled()).toBe(true)
})
