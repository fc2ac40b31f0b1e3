/** What the host reports about itself. */
export interface DesktopEnvironment {
  appVersion: string
  apiBaseUrl: string
  webBaseUrl: string
  isPackaged: boolean
  /** "win32" on Windows, "darwin" on macOS, another word elsewhere. */
  platform: string
  rendererMode: 'packaged' | 'development'
  startUrl: string
}
