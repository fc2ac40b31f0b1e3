/*
 * Keeps received requests in memory so that tests can inspect them, and decides whether a request
 * fits a pattern. `add` stores the raw bytes and any decoded form fields; `list` filters, and
 * parses other bodies at the time of the call. The state lives in a closure, so the methods also
 * work when passed around without their object.
 */
import type { IncomingHttpHeaders } from 'node:http'
import { matchPath } from '../http/find-route'
import { readFormData } from '../http/read-form-data'

/** Selects requests. The path may contain ":name" segments. */
export interface RequestPattern {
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
  /** Parsed JSON, a list of form fields (files as base64), or plain text. */
  body: unknown
}

export interface RequestLog {
  add(request: ReceivedRequest): Promise<void>
  list(pattern?: RequestPattern): LoggedRequest[]
  clear(): void
}

const MAX_REQUESTS = 5000
const MAX_BYTES = 256 * 1024 * 1024

export function createRequestLog(): RequestLog {
  let requests: (ReceivedRequest & { formFields?: object[] })[] = []
  let bytes = 0
  return {
    async add(request) {
      // Form fields are decoded now because that is asynchronous, while `list` returns at once.
      const form = await readFormData(request.headers, request.rawBody)
      requests.push({
        ...request,
        formFields: form && (await Promise.all([...form].map(describeField))),
      })
      bytes += request.rawBody.length
      // Bound the log's memory: a development service runs for days and receives whole images.
      while (requests.length > MAX_REQUESTS || (bytes > MAX_BYTES && requests.length > 1)) {
        // The newest request stays even when it alone exceeds the byte limit. With 200 MiB stored,
        // adding 100 MiB drops the older request and leaves 100.
        bytes -= requests.shift()!.rawBody.length
      }
    },
    list: (pattern) =>
      requests
        .filter((request) => !pattern || matches(pattern, request))
        .map(({ rawBody, formFields, ...request }) => ({
          ...request,
          body: formFields ?? jsonOrText(rawBody),
        })),
    clear() {
      requests = []
      bytes = 0
    },
  }
}

export function matches(pattern: RequestPattern, call: { method: string; path: string }): boolean {
  // Only the pattern's method is upper-cased; the call's must already be, as Node delivers it.
  const isMethod = !pattern.method || pattern.method.toUpperCase() === call.method
  return isMethod && matchPath(pattern.path, call.path) !== undefined
}

function jsonOrText(body: Buffer): unknown {
  const text = body.toString('utf8')
  try {
    return JSON.parse(text)
  } catch {
    // An empty body isn't valid JSON either, so it comes back as an empty string.
    return text
  }
}

async function describeField([name, value]: [string, FormDataEntryValue]): Promise<object> {
  if (typeof value === 'string') return { name, text: value }
  const base64 = Buffer.from(await value.arrayBuffer()).toString('base64')
  return { name, fileName: value.name, mimeType: value.type, base64 }
}
