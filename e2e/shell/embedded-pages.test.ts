/*
 * Speaks to the shell as its framed pages do, by posting messages with the token from the frame's
 * URL. `openEmbeddedPage` loads a page and returns its frame, and `postToParent` sends one message
 * from there and reports the answer. The tests check that a valid token gets an answer, a forged
 * one gets none, and a forbidden endpoint is refused before the service is called.
 */
import type { Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from '../support/launch-with-service'

let running: ApplicationWithService
let page: Page

beforeAll(async () => {
  running = await launchWithService()
  page = running.application.page
})
afterAll(() => running?.close())
beforeEach(() => running.service.control.clearRequests())

async function openEmbeddedPage(link: string, button: string): Promise<Frame> {
  await page.getByRole('link', { name: link }).click()
  const element = page.locator('iframe')
  // Waiting for a button makes sure that the framed page has rendered before it is scripted.
  await element.contentFrame().getByRole('button', { name: button }).first().waitFor()
  // The locator gives only a `FrameLocator`, which cannot evaluate code, so the real `Frame` is
  // taken from the element handle.
  return (await (await element.elementHandle())!.contentFrame())!
}

/** Posts a message from the framed page. Resolves with the response, or "silence" without one. */
function postToParent(frame: Frame, message: object, token?: string): Promise<unknown> {
  return frame.evaluate(
    ([message, token]) => {
      const own = new URLSearchParams(location.search).get('desktop_embed_token')
      // `token` comes after the spread and wins over a field of the same name in `message`.
      // Without the argument, the frame's own token is used.
      parent.postMessage({ requestId: 'r1', ...message, token: token ?? own }, '*')
      return new Promise((resolve) => {
        // Listening after the post is early enough, because a reply arrives in a later task. An
        // error takes precedence over data.
        addEventListener('message', ({ data }) => resolve(data.error ?? data.data), { once: true })
        // Whichever comes first settles the promise, so a reply after 500 ms counts as silence.
        setTimeout(resolve, 500, 'silence')
      })
    },
    [message, token] as const,
  )
}

const API_REQUEST = 'orvanta.desktop.apiRequest'

test('the discover page calls the service with the session and opens a designer', async () => {
  const frame = await openEmbeddedPage('发现设计师', '找 TA 设计')
  const request = { path: '/api/me' }
  expect(await postToParent(frame, { type: API_REQUEST, request })).toMatchObject({
    user: { display_name: '林晓舟' },
  })

  const forged = 'f'.repeat(32)
  expect(await postToParent(frame, { type: API_REQUEST, request }, forged)).toBe('silence')
  // The answer is ignored, but the wait for it gives a wrong navigation time to happen before the
  // path is checked.
  await postToParent(frame, { type: 'orvanta.desktop.openAgent', designerId: 'mobai' }, forged)
  expect(new URL(page.url()).pathname).toBe('/discover')

  await frame.getByRole('button', { name: '找 TA 设计' }).first().click()
  await page.waitForURL(/\/agent\?designer_id=/)
})

test('the layer tool page may call only its allowed endpoints', async () => {
  const frame = await openEmbeddedPage('图层编辑', '开始图层编辑')
  // Drops what opening the page has requested, so the record starts with the call below.
  running.service.control.clearRequests()
  const request = { path: '/api/projects/any', method: 'PATCH', body: { name: 'x' } }
  expect(await postToParent(frame, { type: API_REQUEST, request })).toMatchObject({
    code: 'FORBIDDEN',
  })
  // An empty record shows that the refusal came from the shell and that the request was not passed
  // on.
  expect(running.service.control.requests({ path: request.path })).toEqual([])

  await frame.getByRole('button', { name: '开始图层编辑' }).click()
  await page.waitForURL(/\/agent\/layer-editor\/project\//)
})
