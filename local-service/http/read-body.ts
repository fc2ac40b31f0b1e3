import type { IncomingMessage } from 'node:http'
import { HttpError } from './http-error'
import type { ServiceRequest } from './route'

const MAX_BODY_BYTES = 256 * 1024 * 1024

export async function readBody(message: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of message as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > MAX_BODY_BYTES) throw new HttpError(413, 'PAYLOAD_TOO_LARGE', '请求内容过大。')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Parses the body as a JSON object; an empty body counts as `{}`. */
export function jsonBody(request: ServiceRequest): Record<string, unknown> {
  if (request.body.length === 0) return {}
  try {
    const value: unknown = JSON.parse(request.body.toString('utf8'))
    if (value && typeof value === 'object' && !Array.isArray(value)) {
      return value as Record<string, unknown>
    }
  } catch {
    // Invalid JSON gets the same error as a non-object, below.
  }
  throw new HttpError(400, 'INVALID_REQUEST', '请求内容不是有效的 JSON。')
}
