/*
 * Routes bridge messages between page sockets and the host. An incoming message is decoded and
 * checked against the schema; one with an id runs the channel's handler and gets a response, one
 * without goes to the channel's listener, if there is one. In the other direction, push sends to
 * the sockets of one window that the predicate from allowPushesTo accepts.
 */
import * as v from 'valibot'
import type { WebSocket } from 'ws'
import type { BridgeCaller, BridgeHost } from '../desktop-runtime'
import { decodeMessage, encodeMessage } from './bridge-message'
import { type FromHost, FromPageSchema } from './bridge-protocol'

export interface BridgeServer extends BridgeHost {
  /** Serves a page's socket until it closes. */
  connect(socket: WebSocket, caller: BridgeCaller): void
  push(windowId: number, channel: string, payload: unknown): void
}

export function createBridgeServer(): BridgeServer {
  const handlers = new Map<string, Parameters<BridgeHost['handle']>[1]>()
  const listeners = new Map<string, Parameters<BridgeHost['listen']>[1]>()
  const sockets = new Map<WebSocket, BridgeCaller>()
  // No page receives pushes until allowPushesTo has set a predicate.
  let receivesPushes = (_page: BridgeCaller) => false

  // Being async, this turns a missing handler or a synchronous throw into a rejection, which
  // receive sends back as the response's error.
  const call = async (caller: BridgeCaller, channel: string, args: unknown[]) => {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler for channel "${channel}".`)
    return handler(caller, ...args)
  }

  const receive = async (socket: WebSocket, caller: BridgeCaller, data: string | Buffer) => {
    // A message that fails to decode or to match the schema rejects here, and so does a listener
    // that throws; connect then terminates the socket.
    const message = v.parse(FromPageSchema, decodeMessage(data))
    if (!('id' in message)) {
      listeners.get(message.channel)?.(caller, message.payload)
      return
    }
    const { id, channel, args } = message
    const response: FromHost = await call(caller, channel, args).then(
      (result) => ({ id, result }),
      (error) => ({ id, error: error instanceof Error ? error.message : String(error) }),
    )
    // The page may have closed during the call.
    if (socket.readyState === socket.OPEN) socket.send(encodeMessage(response))
  }

  return {
    handle: (channel, handler) => handlers.set(channel, handler),
    listen: (channel, listener) => listeners.set(channel, listener),
    allowPushesTo(isTrusted) {
      receivesPushes = isTrusted
    },

    connect(socket, caller) {
      sockets.set(socket, caller)
      socket.on('close', () => sockets.delete(socket))
      socket.on('error', (error) => console.error('A bridge connection failed:', error.message))
      socket.on('message', (data, isBinary) => {
        const bytes = data as Buffer
        receive(socket, caller, isBinary ? bytes : bytes.toString()).catch((error) => {
          console.error('A bridge message could not be handled:', error)
          socket.terminate()
        })
      })
    },
    push(windowId, channel, payload) {
      const message = encodeMessage({ channel, payload } satisfies FromHost)
      // The predicate is asked again on each push, so replacing it also affects sockets that are
      // already connected.
      for (const [socket, caller] of sockets) {
        if (caller.windowId === windowId && receivesPushes(caller)) socket.send(message)
      }
    },
  }
}
