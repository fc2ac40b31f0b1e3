/** The model service certainly produced nothing, so the same request may be sent again. */
export class DefiniteFailure extends Error {}

/** Whether a failed `fetch` never reached a server; a connection that broke later doesn't count. */
export function neverConnected(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  // A host with several addresses fails with one error for each.
  if (error instanceof AggregateError) return error.errors.every(neverConnected)
  const { syscall, code, message } = error as NodeJS.ErrnoException
  return (
    // Ports that no browser connects to, and neither does fetch.
    message === 'bad port' ||
    syscall === 'connect' ||
    syscall === 'getaddrinfo' ||
    code === 'UND_ERR_CONNECT_TIMEOUT' ||
    neverConnected(error.cause)
  )
}
