import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('files outside the renderer folder are not served', async () => {
  const status = (path: string) =>
    running.application.page.evaluate(async (url) => (await fetch(url)).status, path)
  expect(await status('/index.html')).toBe(200)
  expect(await status('/..%2fsrc%2fmain.ts')).toBe(404)
})

test('an untrusted page has no bridge and its forged call is rejected', async () => {
  const { page } = running.application
  await page.evaluate(() => {
    location.href = 'orvanta://local-image/none'
  })
  await page.waitForURL(/local-image/)
  const seen = await page.evaluate(
    () =>
      new Promise((resolve) => {
        const socket = new WebSocket(`ws://${location.host}/`)
        const call = { id: 1, channel: 'desktop:get-environment', args: [] }
        socket.onopen = () => socket.send(JSON.stringify(call))
        socket.onmessage = ({ data }) =>
          resolve({ bridge: typeof window.orvantaDesktop, response: JSON.parse(data) })
      }),
  )
  expect(seen).toEqual({
    bridge: 'undefined',
    response: { id: 1, error: 'Blocked untrusted desktop bridge caller.' },
  })
})

test('a framed service page can neither reach the bridge nor open a window', async () => {
  const { application, service } = running
  const { page } = application
  await page.goto('http://app.orvanta.localhost/discover')
  const serviceFrame = () => page.frames().find((frame) => frame.url().startsWith(service.webUrl))
  await expect.poll(serviceFrame).toBeDefined()
  const seen = await serviceFrame()!.evaluate(async () => {
    const forged = new WebSocket('ws://app.orvanta.localhost/')
    const opened = window.open('https://example.com/from-a-frame')
    return {
      bridge: typeof window.orvantaDesktop,
      opened,
      connection: await new Promise((resolve) => {
        forged.onopen = () => resolve('accepted')
        forged.onerror = () => resolve('rejected')
      }),
    }
  })
  expect(seen).toEqual({ bridge: 'undefined', opened: null, connection: 'rejected' })
  await expect
    .poll(() => application.output())
    .toContain('open-external https://example.com/from-a-frame')
})
