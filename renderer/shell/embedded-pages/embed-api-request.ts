/*
 * Turns an untyped value from an embedded page into an API request, or into undefined when it
 * fails a check. The schemas test the general shape; the step for the layer tool then builds a new
 * request from the few parts it accepts, so other headers or fields that the page sent do not go
 * along.
 */
import * as v from 'valibot'
import { findIdempotencyKey } from '../../api/client/find-idempotency-key'

/**
 * An array is an object too, so it is turned away before the record check. Entries with other
 * values than strings are dropped, not refused: { a: 'x', b: 1 } becomes { a: 'x' }.
 */
const HeadersSchema = v.pipe(
  v.unknown(),
  v.check((headers) => !Array.isArray(headers)),
  v.record(v.string(), v.unknown()),
  v.transform((headers) =>
    Object.fromEntries(
      Object.entries(headers).filter(
        (entry): entry is [string, string] => typeof entry[1] === 'string',
      ),
    ),
  ),
)

const EmbedApiRequestSchema = v.object({
  path: v.pipe(v.string(), v.startsWith('/api/')),
  method: v.optional(v.string()),
  headers: v.optional(HeadersSchema),
  body: v.optional(v.unknown()),
})
type EmbedApiRequest = v.InferOutput<typeof EmbedApiRequestSchema>

const EmptyObjectSchema = v.pipe(
  v.unknown(),
  v.check((value) => !Array.isArray(value)),
  v.strictObject({}),
)
const EmptyBodySchema = v.union([
  EmptyObjectSchema,
  v.pipe(v.string(), v.parseJson(), EmptyObjectSchema),
])

/** Returns `undefined` unless the value is a well-formed request to the service's API. */
export function parseEmbedApiRequest(value: unknown): EmbedApiRequest | undefined {
  const request = v.safeParse(EmbedApiRequestSchema, value)
  return request.success ? request.output : undefined
}

/** The layer tool page may only fetch the current user and create a layer project. */
export function allowLayerToolEmbedRequest(value: unknown): EmbedApiRequest | undefined {
  const request = parseEmbedApiRequest(value)
  if (!request) return undefined
  const { path, headers, body } = request
  const method = (request.method ?? 'GET').trim().toUpperCase()
  if (method === 'GET' && path === '/api/me') return { path, method }

  if (method !== 'POST' || path !== '/api/v2/layer-projects') return undefined
  const key = findIdempotencyKey(headers)
  // A body of {} or the string '{}' passes; a missing body, an array or { a: 1 } does not.
  if (!key || !v.is(EmptyBodySchema, body)) return undefined
  return { path, method, headers: { 'Idempotency-Key': key }, body: {} }
}
