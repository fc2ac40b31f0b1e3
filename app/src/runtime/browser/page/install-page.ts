import type { PageBridge } from '../../desktop-runtime'
import type { PageReport } from '../page-report'
import { createUrlMapping } from '../url-mapping'
import { interceptNewWindows } from './intercept-new-windows'
import { createPageBridge } from './page-bridge'
import type { PageSettings } from './page-settings'
import { reportWindowState } from './report-window-state'
import { suppressBrowserShortcuts } from './suppress-browser-shortcuts'
import { suppressContextMenu } from './suppress-context-menu'

/** Runs in every document before its own scripts. Returns the bridge in the top-level page only. */
export default function installPage(settings: PageSettings): PageBridge | undefined {
  const send = takeBinding(settings.reportName)
  const sendGesture = takeBinding(settings.gestureName)
  const report = (message: PageReport) => send(JSON.stringify(message))

  const { ORVANTA_DESKTOP_DEVTOOLS, NODE_ENV } = settings.environment
  if (ORVANTA_DESKTOP_DEVTOOLS !== '1') suppressContextMenu()
  suppressBrowserShortcuts(ORVANTA_DESKTOP_DEVTOOLS === '1' || NODE_ENV === 'development')
  interceptNewWindows(report)
  if (window.top !== window) {
    reportGestures(sendGesture)
    return undefined
  }

  window.close = () => report({ type: 'close' })
  reportWindowState(report)
  reportNonHttpNavigations(report)
  return createPageBridge(settings, createUrlMapping(settings.scheme))
}

/** Removes a DevTools binding from the global scope, where the page's scripts could call it. */
function takeBinding(name: string): (text: string) => void {
  const scope = globalThis as unknown as Record<string, (text: string) => void>
  const binding = scope[name]!
  delete scope[name]
  return binding
}

/** Ignores `click`: Enter and labels also cause one, so a single gesture would count twice. */
function reportGestures(send: (text: string) => void): void {
  const onInput = (event: Event) => {
    if (event.isTrusted) send('')
  }
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, onInput, true)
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
