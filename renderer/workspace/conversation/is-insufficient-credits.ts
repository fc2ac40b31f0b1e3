import { DesktopApiError } from '../../api/client/desktop-api-error'

/** The service's word for it, in refusals and in jobs that failed. */
export const INSUFFICIENT_CREDITS = 'INSUFFICIENT_CREDITS'

export function isInsufficientCredits(error: unknown): boolean {
  return error instanceof DesktopApiError && error.code === INSUFFICIENT_CREDITS
}
