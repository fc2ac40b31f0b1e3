/*
 * Carries DevTools Protocol commands and events for several sessions over one pair of streams. A
 * session object holds no state beyond its session ID: its commands go through the shared ID
 * counter and pending map, its listeners into the shared listener map. Incoming bytes are cut into
 * messages, which either settle the pending command with the same ID or go to the listeners of
 * their session and event. When the input closes, the commands still pending are rejected.
 */
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

interface PendingCommand {
  method: string
  resolve(result: never): void
  reject(error: Error): void
}

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

/** A DevTools Protocol session with a page, a frame or the browser itself. */
export interface DevtoolsSession {
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  on<Event extends keyof Events>(event: Event, listener: (...params: Events[Event]) => void): void
}

/** The DevTools Protocol over a pipe: NUL-terminated JSON messages. */
export class DevtoolsConnection {
  readonly #output: Writable
  readonly #pending = new Map<number, PendingCommand>()
  readonly #listeners = new Map<string, ((params: never) => void)[]>()
  #lastId = 0
  /**
   * Chunks of a message whose terminating NUL has not arrived yet.
   */
  #partialMessage: Buffer[] = []

  constructor(output: Writable, input: Readable) {
    this.#output = output
    // Pipe errors mean that the browser exited; the "close" event rejects pending commands.
    output.on('error', () => {})
    input.on('error', () => {})
    input.on('data', (chunk: Buffer) => this.#read(chunk))
    input.on('close', () => this.#close())
  }

  session(sessionId?: string): DevtoolsSession {
    return {
      send: (method, ...params) => this.#send(method, params[0], sessionId),
      on: (event, listener) => {
        const key = listenerKey(event, sessionId)
        this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener as never])
      },
    }
  }

  #send(method: string, params: unknown, sessionId: string | undefined): Promise<never> {
    // After the close nothing would settle a new command, so it fails here instead of waiting
    // forever.
    if (this.#output.destroyed)
      return Promise.reject(new Error(`${method}: the browser has exited`))
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { method, resolve, reject })
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      // Joined as bytes before decoding, since a chunk may end inside a multi-byte character.
      // After the chunks `{"id":` and `7}\0{`, this parses `{"id":7}` and keeps `{` for the next
      // call.
      const text = Buffer.concat([...this.#partialMessage, chunk.subarray(start, end)]).toString()
      this.#partialMessage = []
      start = end + 1
      this.#dispatch(JSON.parse(text))
    }
    if (start < chunk.length) this.#partialMessage.push(chunk.subarray(start))
  }

  #dispatch({ id, method, params, result, error, sessionId }: Message): void {
    // Only replies to commands carry an ID; a message without one is an event.
    if (id === undefined) {
      const listeners = this.#listeners.get(listenerKey(method ?? '', sessionId)) ?? []
      for (const listener of listeners) {
        // A throwing listener must not keep the event from the others, nor the rest of the chunk
        // from being read.
        try {
          listener(params as never)
        } catch (error) {
          console.error(`A listener of "${method}" failed:`, error)
        }
      }
      return
    }
    const command = this.#pending.get(id)
    this.#pending.delete(id)
    if (error) command?.reject(new Error(`${command.method}: ${error.message}`))
    else command?.resolve(result as never)
  }

  #close(): void {
    // Makes later calls of `#send` reject at once.
    this.#output.destroy()
    for (const { method, reject } of this.#pending.values()) {
      reject(new Error(`${method}: the browser has exited`))
    }
    this.#pending.clear()
  }
}

function listenerKey(event: string, sessionId: string | undefined): string {
  return `${sessionId ?? ''} ${event}`
}
