/** Thrown by a handler to answer a call with the service's error form. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

export function notFound(what: string): Refusal {
  return new Refusal(404, 'NOT_FOUND', `没有找到${what}。`)
}
