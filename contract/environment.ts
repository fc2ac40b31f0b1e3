/** What the host reports about itself. */
export interface DesktopEnvironment {
  appVersion: string
  apiBaseUrl: string
  webBaseUrl: string
  isPackaged: boolean
  /** Node's `process.platform`. */
  platform: string
  /** Whether Windows or macOS draws the window's buttons over the page. */
  drawsWindowButtons: boolean
  rendererMode: 'packaged' | 'development'
  startUrl: string
}
