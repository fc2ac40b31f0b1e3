/** One call of the service's API, sent by a page through the host. */
export interface DesktopApiRequest {
  /** Begins with "/api/" and may carry its own query. */
  path: string
  method?: string
  searchParams?: Record<string, string | number | boolean | null | undefined>
  headers?: Record<string, string>
  body?: unknown
  timeoutMs?: number
}

export interface DesktopApiResponse {
  ok: boolean
  status: number
  body: unknown
}

/** The envelope of every JSON response from the service. */
export interface ApiEnvelope<Data = unknown> {
  data: Data
  error: { code: string; message: string } | null
}
