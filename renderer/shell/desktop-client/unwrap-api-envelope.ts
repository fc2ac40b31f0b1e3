import type { ApiEnvelope, DesktopApiResponse } from '../../../contract/api'
import { DesktopApiError } from './desktop-api-error'

/** The data of a reply; throws the service's own error, whatever the status says. */
export function unwrapApiEnvelope(response: DesktopApiResponse): unknown {
  const { body, status } = response
  if (typeof body !== 'object' || body === null) return body
  const { error } = body as Partial<ApiEnvelope>
  if (error) throw new DesktopApiError(error.code, error.message, status)
  return 'data' in body ? body.data : body
}
