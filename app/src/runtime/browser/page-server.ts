import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { SchemeRequest } from '../desktop-runtime'
import type { BridgeServer } from './bridge-server'
import type { UrlMapping } from './url-mapping'

export const SECRET_NAME = 'orvanta-runtime'

/** Images are large and the client is local, so a few big writes are fastest. */
const RESPONSE_BUFFER_BYTES = 1024 ** 2
const MAX_BRIDGE_MESSAGE_BYTES = 1024 ** 3

export interface PageServerDeps {
  readonly urls: UrlMapping
  /** Every request must carry this secret, because any local process can reach the port. */
  readonly secret: string
  readonly bridge: BridgeServer
  handle(request: SchemeRequest): Promise<Response>
  currentWindowId(): number | undefined
}

export interface PageServer {
  readonly port: number
  /** Starts accepting bridge sockets. */
  openBridge(): Promise<void>
  close(): void
}

/** Serves the application's URLs and the bridge socket, to the window's own pages only. */
export async function startPageServer(deps: PageServerDeps): Promise<PageServer> {
  const server = createServer({ highWaterMark: RESPONSE_BUFFER_BYTES }, (request, response) => {
    handleRequest(deps, request, response).catch((error) => {
      // Either the page canceled the request or the handler failed.
      if (!response.destroyed) console.error(`${request.url} could not be served:`, error)
      response.destroy()
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve)
  })
  server.on('error', (error) => console.error('The page server failed:', error))
  let bridgeOpening: Promise<void> | undefined
  return {
    port: (server.address() as AddressInfo).port,
    openBridge() {
      bridgeOpening ??= acceptBridgeSockets(server, deps)
      return bridgeOpening
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

async function handleRequest(
  { urls, secret, handle }: PageServerDeps,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const host = appHost(request, urls)
  const origin = request.headers.origin
  const isForeign = origin !== undefined && urls.toHost(origin) === origin
  if (!host || isForeign || !hasSecret(request, secret)) {
    response.writeHead(403).end()
    return
  }
  const aborted = new AbortController()
  response.on('close', () => aborted.abort())
  const { status, statusText, headers, body } = await handle({
    url: `${urls.scheme}://${host}${request.url}`,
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

async function acceptBridgeSockets(server: Server, deps: PageServerDeps): Promise<void> {
  // `ws` is imported lazily, so that it loads while the browser starts.
  const { WebSocketServer } = await import('ws')
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_BRIDGE_MESSAGE_BYTES })
  server.on('upgrade', (request, socket, head) => {
    // The HTTP server no longer handles errors on an upgraded socket.
    socket.on('error', () => socket.destroy())
    if (!appHost(request, deps.urls) || !hasSecret(request, deps.secret)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    // Origin is set by the browser and cannot be forged by a page.
    const url = deps.urls.toHost(request.headers.origin ?? '')
    sockets.handleUpgrade(request, socket, head, (accepted) =>
      deps.bridge.connect(accepted, { url, windowId: deps.currentWindowId() }),
    )
  })
}

/** Extracts "app" from "app.orvanta.localhost". Returns undefined for any other domain. */
function appHost({ headers }: IncomingMessage, { domain }: UrlMapping): string | undefined {
  const host = headers.host ?? ''
  return host.endsWith(`.${domain}`) ? host.slice(0, -domain.length - 1) : undefined
}

/** Our own pages send the secret as a cookie; a development server's pages must use a header. */
function hasSecret({ headers }: IncomingMessage, secret: string): boolean {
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
