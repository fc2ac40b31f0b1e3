import type { PageBridge } from '../../desktop-runtime'
import { createPageAddresses } from '../page-addresses'
import { catchNewWindows } from './catch-new-windows'
import { createPageBridge } from './page-bridge'
import type { PageReport, PageSettings } from './page-settings'
import { reportWindowState } from './report-window-state'

/**
 * Runs in every document before its own scripts. The top page gets its end of the bridge back, for
 * the bridge script alone; frames get none.
 */
export default function installPage(settings: PageSettings): PageBridge | undefined {
  const scope = globalThis as unknown as Record<string, (text: string) => void>
  const send = scope[settings.reportName]!
  delete scope[settings.reportName]
  const report = (message: PageReport) => send(JSON.stringify(message))

  catchNewWindows(report)
  if (window.top !== window) return undefined
  window.close = () => report({ type: 'close' })
  reportWindowState(report)
  reportForeignSchemes(report)
  return createPageBridge(settings, createPageAddresses(settings.scheme))
}

/** The host hears of no other navigations; some the browser would hand to the system by itself. */
function reportForeignSchemes(report: (message: PageReport) => void): void {
  window.navigation?.addEventListener('navigate', (event) => {
    const { url } = event.destination
    const isDownload = event.downloadRequest !== null
    if (!event.cancelable || isDownload || /^https?:/.test(url)) return
    event.preventDefault()
    report({ type: 'navigate', url })
  })
}
