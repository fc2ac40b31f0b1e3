/*
 * Gives a test a real HTTP server on a free local port. A request is read to its end, recorded in
 * `requests` and only then handed to the test's handler, which writes the response. `serve` has to
 * be called while a test is running, because it registers its cleanup with `onTestFinished`.
 */
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'

export interface ReceivedRequest {
  readonly method: string
  readonly url: string
  readonly headers: IncomingHttpHeaders
  readonly body: string
}

export interface TestServer {
  readonly origin: string
  readonly requests: ReceivedRequest[]
}

/** A loopback HTTP server that closes when the test ends. */
export async function serve(
  handler: (request: ReceivedRequest, response: ServerResponse) => unknown,
): Promise<TestServer> {
  const requests: ReceivedRequest[] = []
  const server = createServer(async (incoming, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of incoming) chunks.push(chunk)
    const { method = '', url = '', headers } = incoming
    // `latin1` turns each byte into one character, so a binary body keeps its bytes, whereas UTF-8
    // decoding would replace invalid ones.
    const request = { method, url, headers, body: Buffer.concat(chunks).toString('latin1') }
    requests.push(request)
    await handler(request, response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(async () => {
    // Without this, a connection that is still busy would keep `close` waiting.
    server.closeAllConnections()
    await new Promise((resolve) => server.close(resolve))
  })
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests }
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(value))
}
