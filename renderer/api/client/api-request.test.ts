/*
 * Exercises `desktopClient.apiRequest` down to the bridge, with a mocked `request` function in
 * place of the host. `getTransport` looks up `window.orvantaDesktop` on each call, so stubbing
 * `window` before a test is enough to route its requests to the mock. The cases follow a response
 * through unwrapping and error handling, then cover the single retry, the timeout and the path
 * check. The last test covers `errorMessageText` on its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopApiRequest, DesktopApiResponse } from '../../../contract/api'
import { desktopClient } from './desktop-client'
import { errorMessageText } from './error-message-text'

const request = vi.fn<(request: DesktopApiRequest) => Promise<DesktopApiResponse>>()

beforeEach(() => {
  request.mockReset()
  vi.stubGlobal('window', { orvantaDesktop: { api: { request } } })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const CONFLICT = { code: 'CONFLICT', message: '已在别处修改。' }

test.each([
  ['an envelope', { data: { id: 7 }, error: null }, { id: 7 }],
  ['an envelope with null data', { data: null }, null],
  ['a body without an envelope', { id: 7 }, { id: 7 }],
])('returns the data of %s', async (_, body, expected) => {
  request.mockResolvedValue({ ok: true, status: 200, body })
  await expect(desktopClient.apiRequest({ path: '/api/x' })).resolves.toEqual(expected)
})

// An error in the body rejects even under status 200. The 500 case has no error to unwrap, so
// `apiRequest` builds HTTP_ERROR from the status.
test.each([
  ['an error with an OK status', { ok: true, status: 200, body: { error: CONFLICT } }, CONFLICT],
  ['an error response', { ok: false, status: 409, body: { error: CONFLICT } }, CONFLICT],
  [
    'an error response without a body',
    { ok: false, status: 500, body: null },
    { code: 'HTTP_ERROR', message: '请求失败（500）。', status: 500 },
  ],
])('rejects on %s', async (_, response, expected) => {
  request.mockResolvedValue(response)
  await expect(desktopClient.apiRequest({ path: '/api/x' })).rejects.toMatchObject(expected)
})

// The number is the expected count of attempts: 2 means the first try plus one retry. A blank key
// counts as no key, so that POST is sent once.
test.each<[string, Partial<DesktopApiRequest>, string, number]>([
  ['a GET', {}, 'fetch failed', 2],
  ['a GET spelled " get "', { method: ' get ' }, 'read ECONNRESET', 2],
  ['a GET with an invalid path', {}, 'Invalid API path.', 1],
  ['a POST', { method: 'POST' }, 'fetch failed', 1],
  [
    'a POST with a key',
    { method: 'POST', headers: { 'idempotency-KEY': 'a' } },
    'Failed to fetch',
    2,
  ],
  [
    'a POST with a blank key',
    { method: 'POST', headers: { 'Idempotency-Key': ' ' } },
    'fetch failed',
    1,
  ],
])(
  '%s that fails with "%s" is retried only when that is safe',
  async (_, call, failure, attempts) => {
    request.mockRejectedValue(new Error(failure))
    await expect(desktopClient.apiRequest({ path: '/api/x', ...call })).rejects.toThrow(failure)
    expect(request).toHaveBeenCalledTimes(attempts)
  },
)

test('a request times out after a minute and is not retried', async () => {
  vi.useFakeTimers()
  request.mockReturnValue(new Promise(() => {}))
  // The assertion is attached before the clock moves; otherwise the rejection would arrive while
  // nothing handles it.
  const outcome = expect(desktopClient.apiRequest({ path: '/api/x' })).rejects
  const expectation = outcome.toMatchObject({ code: 'DESKTOP_API_TIMEOUT', status: 504 })
  await vi.advanceTimersByTimeAsync(60_000)
  await expectation
  expect(request).toHaveBeenCalledTimes(1)
})

// URL parsers treat %2e like a plain dot, so both spellings must fail before the host is called.
test.each(['/api/projects/../me', '/api/projects/%2E%2e', '/api/projects/./assets?page=1'])(
  'rejects a path with dot segments: %s',
  async (path) => {
    await expect(desktopClient.apiRequest({ path })).rejects.toThrow('请求地址无效。')
    expect(request).not.toHaveBeenCalled()
  },
)

test('errorMessageText strips the IPC prefix', () => {
  const failure = new Error("Error invoking remote method 'desktop:logout': Error: 没有网络。")
  expect(errorMessageText(failure)).toBe('没有网络。')
  // A value that is not an `Error` has no message to show, so the fallback is returned.
  expect(errorMessageText('?', '打不开。')).toBe('打不开。')
})
