import type { IncomingHttpHeaders } from 'node:http'
import { matchPath } from '../http/find-route'
import { type FormPart, readMultipart } from '../http/read-multipart'

/** Which calls are meant; the path may hold ":name" segments. */
export interface CallPattern {
  method?: string
  path: string
}

export interface ReceivedRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  rawBody: Buffer
}

export interface LoggedRequest extends Omit<ReceivedRequest, 'rawBody'> {
  /** The JSON value, the parts of a form (files in base64), or the text. */
  body: unknown
}

export interface RequestLog {
  add(request: ReceivedRequest): void
  list(pattern?: CallPattern): LoggedRequest[]
  clear(): void
}

const MAX_REQUESTS = 5000
const MAX_BYTES = 256 * 1024 * 1024

export function createRequestLog(): RequestLog {
  let requests: ReceivedRequest[] = []
  let bytes = 0
  return {
    add(request) {
      requests.push(request)
      bytes += request.rawBody.length
      // A service that runs for days must not keep every picture it ever received.
      while (requests.length > MAX_REQUESTS || (bytes > MAX_BYTES && requests.length > 1)) {
        bytes -= requests.shift()!.rawBody.length
      }
    },
    list: (pattern) =>
      requests
        .filter((request) => !pattern || isMeant(pattern, request))
        .map(({ rawBody, ...request }) => ({
          ...request,
          body: readableBody(request.headers, rawBody),
        })),
    clear() {
      requests = []
      bytes = 0
    },
  }
}

export function isMeant(pattern: CallPattern, call: { method: string; path: string }): boolean {
  const isMethod = !pattern.method || pattern.method.toUpperCase() === call.method
  return isMethod && matchPath(pattern.path, call.path) !== undefined
}

function readableBody(headers: IncomingHttpHeaders, body: Buffer): unknown {
  const parts = readMultipart(headers['content-type'], body)
  if (parts) return parts.map(readablePart)
  const text = body.toString('utf8')
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

function readablePart({ name, fileName, mimeType, bytes }: FormPart) {
  if (fileName === undefined) return { name, text: bytes.toString('utf8') }
  return { name, fileName, mimeType, base64: bytes.toString('base64') }
}
