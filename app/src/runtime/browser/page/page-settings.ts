/** The settings embedded in the injected page script. */
export interface PageSettings {
  /** The global DevTools binding for reports. It is deleted before the page's scripts run. */
  readonly reportName: string
  /** The binding that frames call on a click or key press. It is deleted like `reportName`. */
  readonly gestureName: string
  readonly scheme: string
  /** The per-launch secret. */
  readonly secret: string
  readonly environment: Readonly<Record<string, string>>
}
