/*
 * Checks the life of the window, from the first page through a handed-over link and a restart to
 * the final close. The tests share one application and depend on their order: the first expects
 * the page shown right after launch, and the last ends the process.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from './with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('the window opens on the local page of the signed-in user and its bridge works', async () => {
  const { page } = running.application
  expect(new URL(page.url()).pathname).toBe('/index')
  expect(await page.title()).toBe('OrvantaAI')
  const environment = await page.evaluate(() => window.orvantaDesktop?.getEnvironment())
  expect(environment).toMatchObject({
    apiBaseUrl: running.service.apiUrl,
    startUrl: 'orvanta://app/index',
  })
})

test('a second process hands over its link and ends', async () => {
  const { application } = running
  // Nobody asked for this sign-in, so the window asks the user to begin one.
  expect(await application.openLink('orvanta://auth/login?state=unknown&token=any')).toBe(0)
  await application.page.waitForURL((url) => url.pathname === '/login')
  expect(application.output()).not.toContain('failed')
})

test('what pages keep survives a restart', async () => {
  const { application } = running
  // The page is read from `application` again after the restart, so the value comes from the new
  // run.
  await application.page.evaluate(() => localStorage.setItem('kept', 'yes'))
  await application.restart()
  expect(await application.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')
})

test('a page with unsaved work keeps its window until it closes it itself', async () => {
  const { application } = running
  const { page } = application
  await page.evaluate(() => {
    // Cancelling this event asks the browser to keep the page. The changed title shows the test
    // that the handler ran.
    window.addEventListener('beforeunload', (event) => {
      event.preventDefault()
      document.title = 'saving'
    })
  })
  // Closes through the DevTools protocol because that runs the `beforeunload` handlers, which
  // Playwright's own `page.close()` skips by default.
  const session = await page.context().newCDPSession(page)
  await session.send('Page.close')
  await page.waitForFunction(() => document.title === 'saving')
  // Any answer will do: it shows that the page still runs after the refused close.
  expect(await page.evaluate(() => 1 + 1)).toBe(2)

  // Not awaited, and its rejection is dropped, because the page may vanish before the call can
  // answer.
  page.evaluate(() => window.close()).catch(() => {})
  expect(await application.ended()).toBe(0)
})
