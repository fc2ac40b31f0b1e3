import type { IncomingHttpHeaders } from 'node:http'

/** One endpoint; ":name" segments of the pattern become `params`. */
export interface Route {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  pattern: string
  handle(request: ServiceRequest): ServiceResponse | Promise<ServiceResponse>
}

export interface ServiceRequest {
  readonly method: string
  readonly path: string
  readonly params: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  readonly body: Buffer
  /** The signed-in account; routes under /api/ are only reached with one unless they are public. */
  readonly userId: string
}

export interface ServiceResponse {
  status?: number
  headers?: Record<string, string | string[]>
  /** Sent inside the service's envelope `{data, error: null}`. */
  data?: unknown
  /** Sent inside the envelope as its error. */
  error?: { code: string; message: string }
  /** Sent as it is, in place of an envelope. */
  body?: Buffer | string
}
