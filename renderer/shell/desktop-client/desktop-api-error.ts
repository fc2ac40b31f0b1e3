/** The failure of an API call of the desktop client, in words for the user. */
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
