/** What the host writes into the script that runs before every page. */
export interface PageSettings {
  /** Name of the function through which a page reports to the window; taken away before the page's own scripts run. */
  readonly reportName: string
  readonly scheme: string
  /** Known only to this start of the application and its pages. */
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
