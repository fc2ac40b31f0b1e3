import { DesktopApiError } from '../../api/client/desktop-api-error'

/** The error code, both in error responses and in failed jobs. */
export const INSUFFICIENT_CREDITS = 'INSUFFICIENT_CREDITS'

export function isInsufficientCredits(error: unknown): boolean {
  return error instanceof DesktopApiError && error.code === INSUFFICIENT_CREDITS
}
