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

/** Reads the body, but stops once it is longer than the limit. */
export async function readLimited({ body }: Response, maxBytes: number): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of body ?? []) {
    chunks.push(chunk)
    length += chunk.byteLength
    if (length > maxBytes) break
  }
  return Buffer.concat(chunks)
}
