import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LoopbackServer {
  url: string
  /** Sets the request handler. Requests that arrive earlier wait until it is set. */
  setListener(onRequest: RequestListener): void
  close(): Promise<void>
}

/** Listens on the loopback address only; port 0 takes any free one. */
async function listen(port: number): Promise<LoopbackServer> {
  let setListener = (_onRequest: RequestListener) => {}
  const ready = new Promise<RequestListener>((resolve) => {
    setListener = resolve
  })
  const server = createServer(async (request, response) => (await ready)(request, response))
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    setListener,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

export interface ServiceServers {
  api: LoopbackServer
  web: LoopbackServer
}

/** Binds both ports or neither. */
export async function listenOnPorts(apiPort: number, webPort: number): Promise<ServiceServers> {
  const api = await listen(apiPort)
  const web = await listen(webPort).catch(async (error) => {
    await api.close()
    throw error
  })
  return { api, web }
}
