import type { ServerResponse } from 'node:http'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { serve } from '../testing/serve'
import { DefiniteFailure } from './definite-failure'
import { fetchModelJson } from './fetch-model-json'
import { readModelResponse } from './read-model-response'

test('the timeout covers the response headers but not the body', async () => {
  const held: ServerResponse[] = []
  const model = await serve(({ url }, response) => {
    if (url === '/slow-body') response.writeHead(200).flushHeaders()
    held.push(response)
  })
  const get = (path: string) =>
    fetchModelJson(
      { url: model.origin + path, apiKey: '' },
      { timeoutMs: 1500, timeoutMessage: 'Too slow' },
    )
  const slowBody = get('/slow-body')
  const error = await get('/slow-head').then(String, (reason: Error) => reason)
  expect(error).toMatchObject({ message: 'Too slow' })
  expect(error).not.toBeInstanceOf(DefiniteFailure)
  // The slow-body request started first, so it has outlasted the timeout by now.
  for (const response of held) response.end('{"data":[]}')
  expect(await slowBody).toEqual({ data: [] })
})

test('a sleep does not use up the timeout', async () => {
  const model = await serve(async (_, response) => {
    await setTimeout(50)
    response.end('{"data":[]}')
  })
  const limit = { timeoutMs: 600, timeoutMessage: 'Too slow' }
  const response = fetchModelJson({ url: model.origin, apiKey: '' }, limit)
  await expect.poll(() => model.requests).toHaveLength(1)
  // Blocks the thread, and with it every timer.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 700)
  expect(await response).toEqual({ data: [] })
})

test('a failed TLS handshake is a definite failure', async () => {
  const model = await serve((_, response) => response.end('{}'))
  const request = { url: model.origin.replace('http:', 'https:'), apiKey: '' }
  await expect(fetchModelJson(request)).rejects.toBeInstanceOf(DefiniteFailure)
  expect(model.requests).toEqual([])
})

test('a password in the URL is neither sent nor shown', async () => {
  const request = { url: 'http://me:secret@127.0.0.1/v1/models', apiKey: '' }
  const error = await fetchModelJson(request).catch((reason: Error) => reason)
  expect(error).toBeInstanceOf(DefiniteFailure)
  expect(String(error)).not.toContain('secret')
})

test('an HTML error page is reported by its status only', async () => {
  const gateway = await serve((_, response) => {
    response.writeHead(502).end('<html><title>502 Bad Gateway</title></html>')
  })
  const request = { url: gateway.origin, apiKey: '' }
  await expect(fetchModelJson(request)).rejects.toThrow('本地模型请求失败（502）。')
})

test('an endless response is rejected', async () => {
  const chunk = new Uint8Array(16 * 2 ** 20)
  const endless = new ReadableStream({ pull: (controller) => controller.enqueue(chunk) })
  await expect(readModelResponse(new Response(endless))).rejects.toThrow('超过 256 MB')
})
