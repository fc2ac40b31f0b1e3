/** What the host reports about itself. */
export interface DesktopEnvironment {
  appVersion: string
  apiBaseUrl: string
  webBaseUrl: string
  isPackaged: boolean
  /** Node's `process.platform`. */
  platform: string
  rendererMode: 'packaged' | 'development'
  startUrl: string
}
