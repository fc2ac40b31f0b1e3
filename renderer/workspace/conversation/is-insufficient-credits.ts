import { DesktopApiError } from '../../shell/desktop-client/desktop-api-error'

export function isInsufficientCredits(error: unknown): boolean {
  return error instanceof DesktopApiError && error.code === 'INSUFFICIENT_CREDITS'
}
