/** A failed API request; `message` is shown to the user. */
export class DesktopApiError extends Error {
  override readonly name = 'DesktopApiError'

  constructor(
    readonly code: string,
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}
