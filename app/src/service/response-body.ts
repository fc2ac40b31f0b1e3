import { isJsonObject } from '../files/json-file-store'

/** Parses a JSON body. Other text is wrapped in an envelope as its data; an empty body is null. */
export function parseResponseBody(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return { data: text, error: null }
  }
}

export interface ParsedEnvelope {
  readonly data: unknown
  readonly isError: boolean
  /** The service's user-facing error message, or "". */
  readonly message: string
}

export function readEnvelope(body: unknown): ParsedEnvelope {
  const { data, error } = isJsonObject(body) ? body : {}
  const message = isJsonObject(error) && typeof error.message === 'string' ? error.message : ''
  return { data, isError: Boolean(error), message }
}
