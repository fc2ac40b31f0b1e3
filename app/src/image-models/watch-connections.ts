import { subscribe, unsubscribe } from 'node:diagnostics_channel'

const CONNECT_ERROR = 'undici:client:connectError'

/** Knows of the requests by `fetch` that fail meanwhile which of them never found a connection. */
export function watchConnections() {
  const connectErrors = new Set<unknown>()
  const note = (event: unknown) => {
    connectErrors.add((event as { error: unknown }).error)
  }
  subscribe(CONNECT_ERROR, note)
  return {
    /** Why there was no connection; nothing for a request that may have reached its server. */
    obstacle(failure: unknown): string | undefined {
      const { cause } = failure as { cause?: NodeJS.ErrnoException }
      // Ports that no browser connects to are refused before a connection is tried.
      const isUnconnected = connectErrors.has(cause) || cause?.message === 'bad port'
      return isUnconnected ? (cause?.code ?? cause?.message) : undefined
    },
    stop: () => unsubscribe(CONNECT_ERROR, note),
  }
}
