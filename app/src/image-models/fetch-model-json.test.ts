import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { serve } from '../testing/serve'
import { DefiniteFailure } from './definite-failure'
import { fetchModelJson } from './fetch-model-json'

test('the timeout covers the response headers but not the body', async () => {
  const model = await serve(async ({ url }, response) => {
    if (url === '/slow-body') response.writeHead(200).flushHeaders()
    await pause(150)
    response.end('{"data":[]}')
  })
  const get = (path: string) =>
    fetchModelJson(
      { url: model.origin + path, apiKey: '' },
      { timeoutMs: 75, timeoutMessage: 'Too slow' },
    )
  expect(await get('/slow-body')).toEqual({ data: [] })
  const error = await get('/slow-head').then(String, (reason: Error) => reason)
  expect(error).toMatchObject({ message: 'Too slow' })
  expect(error).not.toBeInstanceOf(DefiniteFailure)
})

test('a failed TLS handshake is a definite failure', async () => {
  const model = await serve((_, response) => response.end('{}'))
  const request = { url: model.origin.replace('http:', 'https:'), apiKey: '' }
  await expect(fetchModelJson(request)).rejects.toBeInstanceOf(DefiniteFailure)
  expect(model.requests).toEqual([])
})
