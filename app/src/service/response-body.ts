import * as v from 'valibot'

const EnvelopeSchema = v.fallback(
  v.object({ data: v.optional(v.unknown()), error: v.optional(v.unknown()) }),
  {},
)
const ErrorSchema = v.object({ message: v.string() })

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
  const { data, error } = v.parse(EnvelopeSchema, body)
  const message = v.is(ErrorSchema, error) ? error.message : ''
  return { data, isError: Boolean(error), message }
}
