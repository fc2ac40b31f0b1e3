/** How a download that a page started has ended. */
export interface DownloadResult {
  url: string
  /** False if it failed or was canceled. */
  saved: boolean
}
