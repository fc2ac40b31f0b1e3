/*
 * Connects the page to the host through one WebSocket, opened on first use. An invocation waits in
 * `calls` until a reply with its id arrives, while messages that name a channel go to that
 * channel's listeners. When the socket closes, waiting calls fail but listeners stay registered,
 * and the next call, message or new listener opens another socket.
 */
import type { PageBridge } from '../../desktop-runtime'
import { decodeMessage, encodeMessage } from '../bridge-message'
import type { FromHost, FromPage } from '../bridge-protocol'
import type { UrlMapping } from '../url-mapping'
import type { PageSettings } from './page-settings'

interface Call {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** All calls share one WebSocket: browsers limit HTTP connections, and calls can take minutes. */
export function createPageBridge(settings: PageSettings, urls: UrlMapping): PageBridge {
  const calls = new Map<number, Call>()
  const listeners = new Map<string, Set<(payload: never) => void>>()
  let lastId = 0
  // Holds the promise and not the socket, so that callers arriving while it still connects share
  // it.
  let connection: Promise<WebSocket> | undefined

  const connect = () =>
    new Promise<WebSocket>((resolve, reject) => {
      // A page cannot set headers on a WebSocket, so the secret travels as the subprotocol, which
      // the server compares.
      const socket = new WebSocket(socketUrl(urls), settings.secret)
      socket.binaryType = 'arraybuffer'
      socket.onopen = () => resolve(socket)
      socket.onmessage = ({ data }) => receive(data)
      // Also fires when connecting fails, which rejects the promise; once the socket has opened,
      // that rejection has no effect.
      socket.onclose = () => {
        connection = undefined
        const error = new Error('The connection to the application was lost')
        reject(error)
        for (const call of calls.values()) call.reject(error)
        calls.clear()
      }
    })

  const receive = (data: string | ArrayBuffer) => {
    const message = decodeMessage(
      typeof data === 'string' ? data : new Uint8Array(data),
    ) as FromHost
    if ('channel' in message) {
      for (const listener of listeners.get(message.channel) ?? []) {
        listener(message.payload as never)
      }
      return
    }
    const call = calls.get(message.id)
    // Each id is answered once; a reply with an unknown id is dropped.
    calls.delete(message.id)
    if (message.error === undefined) call?.resolve(message.result)
    else call?.reject(new Error(message.error))
  }

  const post = async (message: FromPage) => {
    connection ??= connect()
    const socket = await connection
    socket.send(encodeMessage(message))
  }

  return {
    get url() {
      return urls.toHost(location.href)
    },
    environment: (name) => settings.environment[name],
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        // Registered before posting, so that the reply always finds its entry.
        calls.set(id, { resolve, reject })
        post({ id, channel, args }).catch(reject)
      }),
    send: (channel, payload) => {
      post({ channel, payload }).catch((error) => console.error(error))
    },
    listen: (channel, listener) => {
      const channelListeners = listeners.get(channel) ?? new Set()
      listeners.set(channel, channelListeners.add(listener))
      // A page that only listens needs the socket too.
      connection ??= connect()
      connection.catch((error) => console.error(error))
      return () => channelListeners.delete(listener)
    },
  }
}

/** Our own pages connect to their own host, as their content security policy requires. */
function socketUrl({ domain }: UrlMapping): string {
  // A page at `app.orvanta.localhost` connects to that same host, one at `localhost:3000` to
  // `bridge.orvanta.localhost`.
  const own = location.hostname.endsWith(`.${domain}`)
  return `ws://${own ? location.host : `bridge.${domain}`}/`
}
