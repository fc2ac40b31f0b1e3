import * as v from 'valibot'
import type { DesktopApiResponse } from '../../../contract/api'
import { DesktopApiError } from './desktop-api-error'

/** The `error` of a response envelope. An empty message makes pages show their default text. */
export const EnvelopeErrorSchema = v.fallback(
  v.object({ code: v.fallback(v.string(), ''), message: v.fallback(v.string(), '') }),
  { code: '', message: '' },
)

/** Returns the response's data. Throws the envelope's error even when the status is OK. */
export function unwrapApiEnvelope({ body, status }: DesktopApiResponse): unknown {
  if (typeof body !== 'object' || body === null) return body
  if ('error' in body && body.error) {
    const { code, message } = v.parse(EnvelopeErrorSchema, body.error)
    throw new DesktopApiError(code, message, status)
  }
  return 'data' in body ? body.data : body
}
