/** What the host reports about itself. */
export interface DesktopEnvironment {
  appVersion: string
  apiBaseUrl: string
  webBaseUrl: string
  isPackaged: boolean
  /** Node's `process.platform`. */
  platform: string
  /** Whether the window's buttons are drawn over the page. */
  drawsWindowButtons: boolean
  rendererMode: 'packaged' | 'development'
  startUrl: string
}
