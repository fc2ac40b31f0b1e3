/*
 * Runs the real client against a stubbed bridge whose one method, request, is a mock. A test sets
 * how the mock answers or fails, calls apiRequest, and then checks the outcome or the number of
 * attempts. The last test needs no bridge and checks the text that pages show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopApiRequest, DesktopApiResponse } from '../../../contract/api'
import { desktopClient } from './desktop-client'
import { errorMessageText } from './error-message-text'

const request = vi.fn<(request: DesktopApiRequest) => Promise<DesktopApiResponse>>()

beforeEach(() => {
  // The mock is shared, so its call count and its prepared answer must go before the next test
  // counts attempts.
  request.mockReset()
  vi.stubGlobal('window', { orvantaDesktop: { api: { request } } })
})
afterEach(() => {
  vi.unstubAllGlobals()
  // Restored here rather than in the test that fakes the timers, so that a failing expectation
  // there cannot leave later tests without a clock.
  vi.useRealTimers()
})

const CONFLICT = { code: 'CONFLICT', message: '已在别处修改。' }

test.each([
  ['its data', { ok: true, status: 200, body: { data: { id: 7 }, error: null } }, { id: 7 }],
  ['a data of null', { ok: true, status: 200, body: { data: null } }, null],
  ['a body without envelope', { ok: true, status: 200, body: { id: 7 } }, { id: 7 }],
  ['an error with a good status', { ok: true, status: 200, body: { error: CONFLICT } }, CONFLICT],
  ['the error of a refusal', { ok: false, status: 409, body: { error: CONFLICT } }, CONFLICT],
  [
    'a refusal without words',
    { ok: false, status: 500, body: null },
    { code: 'HTTP_ERROR', message: '请求失败（500）。', status: 500 },
  ],
])('an answer gives %s', async (_, response, expected) => {
  request.mockResolvedValue(response)
  // Turns a rejection into a value, so that one table can hold both data and errors.
  const outcome = await desktopClient.apiRequest({ path: '/api/x' }).catch((error) => error)
  if (outcome instanceof Error) expect(outcome).toMatchObject(expected as object)
  else expect(outcome).toEqual(expected)
})

// The number counts calls in total: 2 means one repetition after the first failure. A changing
// call is repeated only with a key that is not blank.
test.each<[string, Partial<DesktopApiRequest>, string, number]>([
  ['a reading call', {}, 'fetch failed', 2],
  ['a reading call in odd letters', { method: ' get ' }, 'read ECONNRESET', 2],
  ['a reading call after another failure', {}, 'Invalid API path.', 1],
  ['a changing call', { method: 'POST' }, 'fetch failed', 1],
  [
    'a changing call with a key',
    { method: 'POST', headers: { 'idempotency-KEY': 'a' } },
    'Failed to fetch',
    2,
  ],
  [
    'a changing call with a blank key',
    { method: 'POST', headers: { 'Idempotency-Key': ' ' } },
    'fetch failed',
    1,
  ],
])('%s that fails with "%s" is tried again only when safe', async (_, call, failure, attempts) => {
  request.mockRejectedValue(new Error(failure))
  await expect(desktopClient.apiRequest({ path: '/api/x', ...call })).rejects.toThrow(failure)
  expect(request).toHaveBeenCalledTimes(attempts)
})

test('a call without an answer ends after a minute and is not repeated', async () => {
  vi.useFakeTimers()
  request.mockReturnValue(new Promise(() => {}))
  // The expectation is attached before the clock moves, because the call rejects while the timers
  // advance and would otherwise count as an unhandled rejection.
  const outcome = expect(desktopClient.apiRequest({ path: '/api/x' })).rejects
  const expectation = outcome.toMatchObject({ code: 'DESKTOP_API_TIMEOUT', status: 504 })
  await vi.advanceTimersByTimeAsync(60_000)
  await expectation
  expect(request).toHaveBeenCalledTimes(1)
})

test.each(['/api/projects/../me', '/api/projects/%2E%2e', '/api/projects/./assets?page=1'])(
  'an id cannot lead to another call: %s',
  async (path) => {
    // URL parsing resolves dot segments, also in the form %2E%2e: /api/projects/../me would become
    // /api/me. The call must fail before the bridge is asked.
    await expect(desktopClient.apiRequest({ path })).rejects.toThrow('请求地址无效。')
    expect(request).not.toHaveBeenCalled()
  },
)

test('the words of the bridge never reach the user', () => {
  const failure = new Error("Error invoking remote method 'desktop:logout': Error: 没有网络。")
  expect(errorMessageText(failure)).toBe('没有网络。')
  expect(errorMessageText('?', '打不开。')).toBe('打不开。')
})
