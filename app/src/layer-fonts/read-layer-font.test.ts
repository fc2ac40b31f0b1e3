/*
 * Tests readLayerFontBytes against a local HTTP server whose paths each misbehave in one way. The
 * server logs the requested paths, which lets the tests tell a refusal before any request from a
 * failure during the download. Settings point at the server's port, so they exist only once it is
 * listening.
 */
import { createHash } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { LAYER_FONT_STALLED, type LayerFontRequest } from '../../../contract/layer-fonts'
import { type LayerFontSettings, readLayerFontBytes } from './read-layer-font'

/**
 * 40 bytes long, so the declared length of 39 used below is off by one.
 */
const font = Buffer.from('the bytes of a font, the bytes of a font')
const sha256 = createHash('sha256').update(font).digest('hex')

// Enabling the flag at run time does not add gc to the current global object, but a newly created
// context has it.
setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

let server: Server
let settings: LayerFontSettings
let requests: string[] = []

beforeAll(async () => {
  server = createServer((request, response) => {
    requests.push(request.url ?? '')
    if (request.url === '/fonts/moved.ttf') {
      // The target exists, so a reader that followed the redirect would succeed and fail the test.
      response.writeHead(302, { Location: '/fonts/good.ttf' }).end()
    } else if (request.url === '/fonts/missing.ttf') {
      response.writeHead(404).end('not here')
    } else if (request.url === '/fonts/unnamed-length.ttf') {
      // Writing before end() makes Node send the body in chunks, without a Content-Length.
      response.write(font.subarray(0, 7))
      response.end(font.subarray(7))
    } else if (request.url === '/fonts/stalled.ttf') {
      response.write(font.subarray(0, 7))
      // The response never ends. Collecting garbage after 200 ms, before the 500 ms limit passed
      // by the test, checks that the stall is still reported afterwards.
      setTimeout(collectGarbage, 200)
    } else if (request.url === '/fonts/endless.ttf') {
      response.write(Buffer.alloc(64 * 1024 * 1024 + 1))
    } else if (/gzip/.test(String(request.headers['accept-encoding']))) {
      // A client that accepts gzip gets a Content-Length for the compressed bytes, not the font's
      // 40.
      const compressed = gzipSync(font)
      response.writeHead(200, { 'Content-Encoding': 'gzip', 'Content-Length': compressed.length })
      response.end(compressed)
    } else {
      response.writeHead(200, { 'Content-Length': font.length }).end(font)
    }
  })
  // Port 0 lets the system pick a free port.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const publicPrefix = `http://127.0.0.1:${(server.address() as AddressInfo).port}/fonts/`
  const pinned = { url: `${publicPrefix}good.ttf`, byteLength: font.length, sha256 }
  settings = { publicPrefix, pinnedFonts: { 'noto-sans-sc': pinned } }
})

afterAll(() => {
  // The stalled and endless responses are never finished, and close() alone would leave their
  // connections open.
  server.closeAllConnections()
  server.close()
})

function fontFile(name: string, changes: Record<string, unknown> = {}): LayerFontRequest {
  const url = settings.publicPrefix + name
  // The changes come last to override valid defaults, and the cast lets them hold wrong types,
  // such as a length of '40'.
  return {
    id: 'noto-sans-sc',
    url,
    byteLength: font.length,
    sha256,
    ...changes,
  } as LayerFontRequest
}

// The requests are functions because the table is built before beforeAll has set the settings.
test.each<[string, () => LayerFontRequest]>([
  ['a pinned id', () => ' noto-sans-sc '],
  ['a file under the prefix', () => fontFile('good.ttf')],
  ['a response without Content-Length', () => fontFile('unnamed-length.ttf')],
])('returns the verified bytes: %s', async (_, request) => {
  expect(Buffer.from(await readLayerFontBytes(request(), settings))).toEqual(font)
})

test.each<[string, () => LayerFontRequest]>([
  ['an unknown id', () => 'constructor'],
  ['a path that escapes the prefix', () => fontFile('%2e%2e/good.ttf')],
  ['another origin', () => fontFile('', { url: 'https://elsewhere.test/fonts/good.ttf' })],
  ['a length given as a string', () => fontFile('good.ttf', { byteLength: '40' })],
  ['an upper-case digest', () => fontFile('good.ttf', { sha256: sha256.toUpperCase() })],
])('rejects without a request: %s', async (_, request) => {
  // Clears paths logged by earlier tests, so the final check sees this case alone.
  requests = []
  await expect(readLayerFontBytes(request(), settings)).rejects.toThrow('is not allowlisted')
  expect(requests).toEqual([])
})

// The declared length of 39 appears twice: good.ttf contradicts it in the Content-Length header,
// while unnamed-length.ttf has no such header, so the mismatch shows in the body. The all-zero
// digest is well formed, so it gets as far as the checksum comparison.
test.each<[string, () => LayerFontRequest, string]>([
  ['a redirect', () => fontFile('moved.ttf'), 'fetch failed'],
  ['a missing file', () => fontFile('missing.ttf'), 'fetch failed (404)'],
  ['a wrong declared length', () => fontFile('good.ttf', { byteLength: 39 }), 'response length'],
  ['a wrong length', () => fontFile('unnamed-length.ttf', { byteLength: 39 }), 'byte length does'],
  ['another digest', () => fontFile('good.ttf', { sha256: '0'.repeat(64) }), 'checksum does not'],
  ['an endless response', () => fontFile('endless.ttf'), 'size is invalid'],
  ['a stalled response', () => fontFile('stalled.ttf'), LAYER_FONT_STALLED],
])('rejects %s', async (_, request, message) => {
  await expect(readLayerFontBytes(request(), settings, 500)).rejects.toThrow(message)
})
