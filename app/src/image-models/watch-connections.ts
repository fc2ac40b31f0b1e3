import { subscribe, unsubscribe } from 'node:diagnostics_channel'

const CONNECT_ERROR = 'undici:client:connectError'

/**
 * Records fetch() connection errors until stopped, to tell unsent requests from interrupted ones.
 */
export function watchConnections() {
  const connectErrors = new Set<unknown>()
  const note = (event: unknown) => {
    connectErrors.add((event as { error: unknown }).error)
  }
  subscribe(CONNECT_ERROR, note)
  return {
    /** The connection error's code, or undefined if the request may have reached the server. */
    connectFailure(failure: unknown): string | undefined {
      const { cause } = failure as { cause?: NodeJS.ErrnoException }
      // fetch() rejects blocked ports without attempting a connection.
      const isUnconnected = connectErrors.has(cause) || cause?.message === 'bad port'
      return isUnconnected ? (cause?.code ?? cause?.message) : undefined
    },
    stop: () => unsubscribe(CONNECT_ERROR, note),
  }
}
