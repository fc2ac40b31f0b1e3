/*
 * Tests webApiRequest in its two settings: with a token in the page's URL it asks the parent
 * window, and without one it calls fetch. Both run on a stubbed window, whose messages can be
 * given a chosen source and data.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { webApiRequest } from './web-api-request'

const TOKEN = 'a'.repeat(32)

/** A page's window inside a frame of the desktop page. */
function framedWindow(search: string) {
  const parent = { postMessage: vi.fn() }
  // The EventTarget supplies working listeners, so a dispatched message runs the listener that the
  // request has registered.
  const page = Object.assign(new EventTarget(), { location: { search }, parent })
  vi.stubGlobal('window', page)
  const receive = (source: unknown, data: object) =>
    page.dispatchEvent(Object.assign(new Event('message'), { source, data }))
  return { parent, receive }
}

afterEach(() => vi.unstubAllGlobals())

test('a framed page believes only the desktop page around it', async () => {
  const { parent, receive } = framedWindow(`?desktop_embed_token=${TOKEN}`)
  const answer = webApiRequest('/api/x', { method: 'POST', body: '{}' })
  const [asked] = parent.postMessage.mock.calls[0]!
  expect(asked).toMatchObject({
    token: TOKEN,
    request: { path: '/api/x', method: 'POST', headers: { 'content-type': 'application/json' } },
  })

  // The id is random for each call, so the reply takes it from the message that was posted.
  const reply = { type: 'orvanta.desktop.apiResponse', token: TOKEN, requestId: asked.requestId }
  // The first reply has the wrong source and the second the wrong token. If either were accepted,
  // the promise would resolve and the expected CONFLICT would not come.
  receive({}, { ...reply, data: 'from elsewhere' })
  receive(parent, { ...reply, token: 'b', data: 'from another frame' })
  receive(parent, { ...reply, error: { code: 'CONFLICT', message: '已修改。', status: 409 } })
  await expect(answer).rejects.toMatchObject({ code: 'CONFLICT', status: 409 })
})

test.each([
  ['{"data":7,"error":null}', 200, 7],
  ['{"error":{"code":"NO","message":"不行。"}}', 403, { code: 'NO', status: 403 }],
  ['<html>', 200, { code: 'INVALID_RESPONSE', message: '服务返回格式不正确。' }],
])('a page of its own calls the service: %s', async (body, status, expected) => {
  framedWindow('')
  vi.stubGlobal('fetch', async () => new Response(body, { status }))
  // Turning a rejection into a value lets one table hold both results and errors.
  const outcome = await webApiRequest('/api/x').catch((error) => error)
  if (typeof expected === 'number') expect(outcome).toBe(expected)
  else expect(outcome).toMatchObject(expected)
})
