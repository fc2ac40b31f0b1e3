/*
 * Runs one real page server for all tests and checks which requests get past its tests of host,
 * origin and secret. The handler only echoes the URL, so a 200 means that the request was let
 * through to it.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import { connect } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createBridgeServer } from './bridge-server'
import { type PageServer, startPageServer } from './page-server'
import { createUrlMapping } from './url-mapping'

let server: PageServer
beforeAll(async () => {
  server = await startPageServer({
    urls: createUrlMapping('orvanta'),
    secret: 'right',
    bridge: createBridgeServer(),
    handle: async ({ url }) => new Response(url),
    currentWindowId: () => 1,
  })
  // Without this, Node would treat upgrade requests as ordinary ones, and the socket cases would
  // never reach the upgrade listener.
  await server.openBridge()
})
afterAll(() => server.close())

/**
 * The unrelated first cookie makes the server find the secret in a list.
 */
const own = { host: 'app.orvanta.localhost', cookie: 'a=b; orvanta-runtime=right' }
const socket = { connection: 'Upgrade', upgrade: 'websocket', 'sec-websocket-version': '13' }

// Each refused case without an upgrade differs from `own` in one header, so a wrong status points
// to a single check.
test.each([
  { name: 'its own page', headers: own, status: 200 },
  {
    name: 'its own script',
    headers: { ...own, origin: 'http://app.orvanta.localhost' },
    status: 200,
  },
  { name: 'no secret', headers: { host: own.host }, status: 403 },
  { name: 'a wrong secret', headers: { ...own, cookie: 'orvanta-runtime=wrong' }, status: 403 },
  { name: 'a DNS-rebound host', headers: { ...own, host: 'evil.example' }, status: 403 },
  { name: 'a foreign page', headers: { ...own, origin: 'http://evil.example' }, status: 403 },
  { name: 'a socket without secret', headers: { ...socket, host: own.host }, status: 403 },
])('$name gets $status', async ({ headers, status }) => {
  const responseStatus = new Promise((resolve, reject) => {
    request({ port: server.port, path: '/a?b=%2F', headers }, (response) => {
      // An unread body would keep the connection busy.
      response.resume()
      resolve(response.statusCode)
    })
      .on('error', reject)
      .end()
  })
  expect(await responseStatus).toBe(status)
})

test('survives a client that resets the connection after a rejected upgrade', async () => {
  // The server ends its side after the 403; half-open mode keeps the client's side from closing
  // too, so there is still something to reset.
  const client = connect({ port: server.port, host: '127.0.0.1', allowHalfOpen: true })
  client.write('GET / HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n')
  await once(client, 'data')
  // If the server's socket had no error listener, this would fail the run with ECONNRESET.
  client.resetAndDestroy()
  // The 403 is expected here, as the host is not the application's; what counts is that an answer
  // comes.
  expect((await fetch(`http://127.0.0.1:${server.port}/`)).status).toBe(403)
})
