/*
 * Checks two borders of the local pages: which files can be fetched, and who may call the desktop
 * bridge. The second test leaves the window on a foreign address, so a test that needs a local
 * page has to run before it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from './with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('nothing outside the folder of the pages is served', async () => {
  const status = (path: string) =>
    running.application.page.evaluate(async (address) => (await fetch(address)).status, path)
  // The control: it shows that `fetch` works here, so the 404 below is a real refusal.
  expect(await status('/index.html')).toBe(200)
  // The slashes are encoded because the browser would shorten `/../src/main.ts` to `/src/main.ts`
  // before sending it.
  expect(await status('/..%2fsrc%2fmain.ts')).toBe(404)
})

test('a page that is not local has no bridge, and its forged call is refused', async () => {
  const { page } = running.application
  await page.evaluate(() => {
    location.href = 'orvanta://local-image/none'
  })
  await page.waitForURL(/local-image/)
  const seen = await page.evaluate(
    () =>
      new Promise((resolve) => {
        const socket = new WebSocket(`ws://${location.host}/`)
        // Built by hand, since the page has no bridge object to do it. The answer has to carry the
        // same `id`; if none came, the promise would stay open until the test times out.
        const call = { id: 1, channel: 'desktop:get-environment', args: [] }
        socket.onopen = () => socket.send(JSON.stringify(call))
        socket.onmessage = ({ data }) =>
          resolve({ bridge: typeof window.orvantaDesktop, answer: JSON.parse(data) })
      }),
  )
  expect(seen).toEqual({
    bridge: 'undefined',
    answer: { id: 1, error: 'Blocked untrusted desktop bridge caller.' },
  })
})
