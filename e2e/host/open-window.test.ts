import { readdirSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('a signed-in user starts on the home page with a working bridge', async () => {
  const { page } = running.application
  expect(new URL(page.url()).pathname).toBe('/index')
  expect(await page.title()).toBe('OrvantaAI')
  const environment = await page.evaluate(() => window.orvantaDesktop?.getEnvironment())
  expect(environment).toMatchObject({
    apiBaseUrl: running.service.apiUrl,
    startUrl: 'orvanta://app/index',
  })
})

test('page downloads go to the downloads folder and overwrite nothing', async () => {
  const { page, downloads } = running.application
  for (const expected of [['poster.psd'], ['poster (1).psd', 'poster.psd']]) {
    await page.evaluate(() => {
      const href = URL.createObjectURL(new Blob(['8BPS']))
      Object.assign(document.createElement('a'), { href, download: 'poster.psd' }).click()
    })
    await expect.poll(() => readdirSync(downloads).sort()).toEqual(expected)
  }
})

test('a second instance forwards its deep link and exits', async () => {
  const { application } = running
  // The state matches no pending sign-in, so the window goes to the login page.
  expect(await application.openLink('orvanta://auth/login?state=unknown&token=any')).toBe(0)
  await application.page.waitForURL((url) => url.pathname === '/login')
  expect(application.output()).not.toContain('failed')
})

test('localStorage survives a restart', async () => {
  const { application } = running
  await application.page.evaluate(() => localStorage.setItem('kept', 'yes'))
  await application.restart()
  expect(await application.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')
})

test('a page that cancels beforeunload stays open until it calls window.close()', async () => {
  const { application } = running
  const { page } = application
  await page.evaluate(() => {
    window.addEventListener('beforeunload', (event) => {
      event.preventDefault()
      document.title = 'saving'
    })
  })
  const session = await page.context().newCDPSession(page)
  await session.send('Page.close')
  await page.waitForFunction(() => document.title === 'saving')
  expect(await page.evaluate(() => 1 + 1)).toBe(2)

  page.evaluate(() => window.close()).catch(() => {})
  expect(await application.exited()).toBe(0)
})
