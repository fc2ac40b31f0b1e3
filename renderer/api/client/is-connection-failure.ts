import { DesktopApiError } from './desktop-api-error'

const GATEWAY_ERRORS = [502, 503, 504]

/** Whether the request may never have reached the service, rather than been rejected by it. */
export function isConnectionFailure(error: unknown): boolean {
  return !(error instanceof DesktopApiError) || GATEWAY_ERRORS.includes(error.status)
}
