/*
 * Checks webApiRequest along both of its routes, with window and fetch replaced by stubs. The
 * embedded test plays the parent page and answers the posted request by hand, while the standalone
 * cases feed raw response bodies through a fake fetch.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { webApiRequest } from './web-api-request'

const TOKEN = 'a'.repeat(32)

/** Stubs the window of a page that is embedded in the desktop page. */
function stubEmbeddedWindow(search: string) {
  const parent = { postMessage: vi.fn() }
  // A real EventTarget lets the relay's own addEventListener and removeEventListener calls work on
  // the stub.
  const page = Object.assign(new EventTarget(), { location: { search }, parent })
  vi.stubGlobal('window', page)
  const receive = (source: unknown, data: object) =>
    page.dispatchEvent(Object.assign(new Event('message'), { source, data }))
  return { parent, receive }
}

afterEach(() => vi.unstubAllGlobals())

test('an embedded page accepts responses only from its parent and with its token', async () => {
  const { parent, receive } = stubEmbeddedWindow(`?desktop_embed_token=${TOKEN}`)
  const result = webApiRequest('/api/x', { method: 'POST', body: '{}' })
  const [sent] = parent.postMessage.mock.calls[0]!
  expect(sent).toMatchObject({
    token: TOKEN,
    request: { path: '/api/x', method: 'POST', headers: { 'content-type': 'application/json' } },
  })

  const response = { type: 'orvanta.desktop.apiResponse', token: TOKEN, requestId: sent.requestId }
  // The first two replies have a wrong source and a wrong token. Had either been accepted, the
  // promise would have resolved with its data instead of rejecting with CONFLICT.
  receive({}, { ...response, data: 'from elsewhere' })
  receive(parent, { ...response, token: 'b', data: 'from another frame' })
  receive(parent, { ...response, error: { code: 'CONFLICT', message: '已修改。', status: 409 } })
  await expect(result).rejects.toMatchObject({ code: 'CONFLICT', status: 409 })
})

test.each([
  ['{"data":7,"error":null}', 200, 7],
  ['{"error":{"code":"NO","message":"不行。"}}', 403, { code: 'NO', status: 403 }],
  ['<html>', 200, { code: 'INVALID_RESPONSE', message: '服务返回格式不正确。' }],
])('a standalone page fetches directly: %s', async (body, status, expected) => {
  // Without the token parameter the relay returns undefined, so the request reaches fetch.
  stubEmbeddedWindow('')
  vi.stubGlobal('fetch', async () => new Response(body, { status }))
  // Turns a rejection into a value, so one table covers results and errors.
  const outcome = await webApiRequest('/api/x').catch((error) => error)
  if (typeof expected === 'number') expect(outcome).toBe(expected)
  else expect(outcome).toMatchObject(expected)
})
