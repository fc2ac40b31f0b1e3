import type { DevtoolsConnection, DevtoolsSession } from './devtools-connection'
import type { PageReport } from './page/page-settings'

export const REPORT_NAME = 'orvantaRuntimeReport'

export interface AttachedPage {
  readonly browser: DevtoolsSession
  readonly page: DevtoolsSession
  readonly targetId: string
}

export interface DocumentWatcher {
  /** Runs in every document before its own scripts. */
  readonly script: string
  onReport(report: PageReport): void
  /** Reports from cross-origin frames, which are trusted less. */
  onFrameReport(report: PageReport): void
}

/** Attaches to the browser's first page. Later pages are closed before they load. */
export async function attachToPage(
  connection: DevtoolsConnection,
  onClosed: () => void,
): Promise<AttachedPage> {
  const browser = connection.session()
  const first = new Promise<{ sessionId: string; targetId: string }>((resolve) => {
    let isFirst = true
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }) => {
      if (isFirst) resolve({ sessionId, targetId })
      else if (!url.startsWith('devtools:')) closeTarget(browser, targetId)
      else resume(connection.session(sessionId))
      isFirst = false
    })
  })
  await browser.send('Target.setAutoAttach', autoAttach('page'))
  const { sessionId, targetId } = await first
  browser.on('Target.detachedFromTarget', (detached) => {
    if (detached.sessionId === sessionId) onClosed()
  })
  return { browser, page: connection.session(sessionId), targetId }
}

/** Injects the script into a page or frame and its nested frames, and listens for their reports. */
export async function watchDocuments(
  connection: DevtoolsConnection,
  frame: DevtoolsSession,
  { script, onReport, onFrameReport }: DocumentWatcher,
): Promise<void> {
  frame.on('Runtime.bindingCalled', ({ name, payload }) => {
    const report = name === REPORT_NAME && parseReport(payload)
    if (report) onReport(report)
  })
  // For windows that the script cannot intercept; `attachToPage` closes them.
  frame.on('Page.windowOpen', ({ url }) => onFrameReport({ type: 'new-window', url }))
  frame.on('Target.attachedToTarget', ({ sessionId }) => {
    const inner = connection.session(sessionId)
    const watcher = { script, onReport: onFrameReport, onFrameReport }
    watchDocuments(connection, inner, watcher).catch(() => {
      // The frame went away while it was being prepared.
    })
  })
  await Promise.all([
    frame.send('Page.enable'),
    // Required for Runtime.bindingCalled.
    frame.send('Runtime.enable'),
    // Runtime.enable captures a stack for every error, which slows down startup.
    frame.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    frame.send('Runtime.addBinding', { name: REPORT_NAME }),
    frame.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
    frame.send('Target.setAutoAttach', autoAttach('iframe')),
    frame.send('Runtime.runIfWaitingForDebugger'),
  ])
}

function parseReport(text: string): PageReport | undefined {
  try {
    return JSON.parse(text)
  } catch {
    // Only foreign pages would send such a text.
    return undefined
  }
}

function autoAttach(type: string) {
  return {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type }, { exclude: true }],
  }
}

function closeTarget(browser: DevtoolsSession, targetId: string): void {
  browser.send('Target.closeTarget', { targetId }).catch(() => {
    // Already closed.
  })
}

function resume(page: DevtoolsSession): void {
  page.send('Runtime.runIfWaitingForDebugger').catch(() => {})
}
