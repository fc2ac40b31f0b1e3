import type { PageBridge } from '../../desktop-runtime'
import type { PageReport } from '../page-report'
import { createUrlMapping } from '../url-mapping'
import { interceptNewWindows } from './intercept-new-windows'
import { createPageBridge } from './page-bridge'
import type { PageSettings } from './page-settings'
import { reportWindowState } from './report-window-state'
import { suppressContextMenu } from './suppress-context-menu'
import { oncePerUserGesture } from './user-gesture'

/** Runs in every document before its own scripts. Returns the bridge in the top-level page only. */
export default function installPage(settings: PageSettings): PageBridge | undefined {
  const scope = globalThis as unknown as Record<string, (text: string) => void>
  const send = scope[settings.reportName]!
  delete scope[settings.reportName]
  const report = (message: PageReport) => send(JSON.stringify(message))

  if (settings.environment.ORVANTA_DESKTOP_DEVTOOLS !== '1') suppressContextMenu()
  if (window.top !== window) {
    interceptNewWindows(oncePerUserGesture(report))
    return undefined
  }

  interceptNewWindows(report)
  window.close = () => report({ type: 'close' })
  reportWindowState(report)
  reportNonHttpNavigations(report)
  return createPageBridge(settings, createUrlMapping(settings.scheme))
}

/** Request interception only sees HTTP, and the browser would pass other schemes to the OS. */
function reportNonHttpNavigations(report: (message: PageReport) => void): void {
  window.navigation?.addEventListener('navigate', (event) => {
    const { url } = event.destination
    const isDownload = event.downloadRequest !== null
    if (!event.cancelable || isDownload || /^https?:/.test(url)) return
    event.preventDefault()
    report({ type: 'navigate', url })
  })
}
