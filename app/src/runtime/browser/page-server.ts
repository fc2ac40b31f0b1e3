import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { SchemeRequest } from '../desktop-runtime'
import type { BridgeServer } from './bridge-server'
import type { PageAddresses } from './page-addresses'

export const SECRET_NAME = 'orvanta-runtime'

/** Pictures are large and their reader is on this machine: few long writes are quickest. */
const ANSWER_BUFFER = 1024 ** 2
const LARGEST_BRIDGE_MESSAGE = 1024 ** 3

export interface PageServerParts {
  readonly addresses: PageAddresses
  /** Other programs of this machine can reach the server's port, but don't know this. */
  readonly secret: string
  readonly bridge: BridgeServer
  answer(request: SchemeRequest): Promise<Response>
  currentWindowId(): number | undefined
}

export interface PageServer {
  readonly port: number
  /** Takes the sockets of pages from then on. */
  openBridge(): Promise<void>
  close(): void
}

/** Serves the application's own addresses and the bridge to the window's pages, and to nobody else. */
export async function startPageServer(parts: PageServerParts): Promise<PageServer> {
  const server = createServer({ highWaterMark: ANSWER_BUFFER }, (request, response) => {
    answerRequest(parts, request, response).catch((error) => {
      // The page has moved on, or the host failed: either way the page sees a failed load.
      if (!response.destroyed) console.error(`${request.url} could not be served:`, error)
      response.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve)
  })
  let bridgeOpening: Promise<void> | undefined
  return {
    port: (server.address() as AddressInfo).port,
    openBridge() {
      bridgeOpening ??= acceptBridgeSockets(server, parts)
      return bridgeOpening
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

async function answerRequest(
  { addresses, secret, answer }: PageServerParts,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const host = ownHost(request, addresses)
  const origin = request.headers.origin
  const isForeign = origin !== undefined && addresses.toHost(origin) === origin
  if (!host || isForeign || !holdsSecret(request, secret)) {
    response.writeHead(403).end()
    return
  }
  const aborted = new AbortController()
  response.on('close', () => aborted.abort())
  const { status, statusText, headers, body } = await answer({
    url: `${addresses.scheme}://${host}${request.url}`,
    method: request.method ?? 'GET',
    headers: pageHeaders(request),
    signal: aborted.signal,
  })
  response.writeHead(status, statusText, Object.fromEntries(headers))
  for await (const chunk of body ?? []) {
    if (!response.write(chunk)) await once(response, 'drain', aborted)
  }
  response.end()
}

async function acceptBridgeSockets(server: Server, parts: PageServerParts): Promise<void> {
  // Loading it takes a while that is free once the browser is starting.
  const { WebSocketServer } = await import('ws')
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_BRIDGE_MESSAGE })
  server.on('upgrade', (request, socket, head) => {
    if (!ownHost(request, parts.addresses) || !holdsSecret(request, parts.secret)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    // The browser names the calling page here, and no page can change it.
    const url = parts.addresses.toHost(request.headers.origin ?? '')
    sockets.handleUpgrade(request, socket, head, (accepted) =>
      parts.bridge.connect(accepted, { url, windowId: parts.currentWindowId() }),
    )
  })
}

/** "app" of "app.orvanta.localhost"; nothing when the request was meant for another server. */
function ownHost({ headers }: IncomingMessage, { domain }: PageAddresses): string | undefined {
  const host = headers.host ?? ''
  return host.endsWith(`.${domain}`) ? host.slice(0, -domain.length - 1) : undefined
}

/** Our own pages send the secret as a cookie; those of a development server can't. */
function holdsSecret({ headers }: IncomingMessage, secret: string): boolean {
  const cookies = (headers.cookie ?? '').split('; ')
  return (
    headers[SECRET_NAME] === secret ||
    headers['sec-websocket-protocol'] === secret ||
    cookies.includes(`${SECRET_NAME}=${secret}`)
  )
}

function pageHeaders(request: IncomingMessage): Headers {
  const headers = new Headers()
  for (const [name, value] of Object.entries(request.headers)) {
    if (name === 'cookie' || name === SECRET_NAME) continue
    for (const one of [value ?? []].flat()) headers.append(name, one)
  }
  return headers
}
