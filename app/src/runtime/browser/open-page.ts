import type { DevtoolsConnection, DevtoolsSession } from './devtools-connection'
import type { PageReport } from './page/page-settings'

export const REPORT_NAME = 'orvantaRuntimeReport'

export interface OpenedPage {
  readonly browser: DevtoolsSession
  readonly page: DevtoolsSession
  readonly targetId: string
}

export interface DocumentWatcher {
  /** Runs in every document before its own scripts. */
  readonly script: string
  onReport(report: PageReport): void
  /** A frame of another site speaks: its reports may ask for less. */
  onFrameReport(report: PageReport): void
}

/** Takes charge of the browser's first page; any further one is closed before it shows anything. */
export async function openPage(
  connection: DevtoolsConnection,
  onClosed: () => void,
): Promise<OpenedPage> {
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

/** Watches the documents of a page or frame and, from their start, of the frames inside. */
export async function watchDocuments(
  connection: DevtoolsConnection,
  frame: DevtoolsSession,
  { script, onReport, onFrameReport }: DocumentWatcher,
): Promise<void> {
  frame.on('Runtime.bindingCalled', ({ name, payload }) => {
    const report = name === REPORT_NAME && parseReport(payload)
    if (report) onReport(report)
  })
  // Whatever slips past the script: the browser names the address and `openPage` closes the window.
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
    // Without it no report arrives.
    frame.send('Runtime.enable'),
    // It would keep the stack of every error, which costs each start a second look at all scripts.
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
    // It has closed by itself.
  })
}

function resume(page: DevtoolsSession): void {
  page.send('Runtime.runIfWaitingForDebugger').catch(() => {})
}
