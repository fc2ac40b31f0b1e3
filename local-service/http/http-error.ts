/** Thrown by a route handler to send an error envelope. */
export class HttpError extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

export function notFound(what: string): HttpError {
  return new HttpError(404, 'NOT_FOUND', `没有找到${what}。`)
}
