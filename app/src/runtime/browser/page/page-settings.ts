/** The settings embedded in the injected page script. */
export interface PageSettings {
  /** The global DevTools binding for reports. It is deleted before the page's scripts run. */
  readonly reportName: string
  readonly scheme: string
  /** The per-launch secret. */
  readonly secret: string
  readonly environment: Readonly<Record<string, string>>
}

/** What a page tells the window that shows it. */
export type PageReport =
  | { type: 'new-window'; url: string }
  /** The page moves to an address that is none of the web. */
  | { type: 'navigate'; url: string }
  | { type: 'close' }
  | { type: 'focus' }
  | { type: 'visibility'; hidden: boolean }
  | { type: 'resized' }
