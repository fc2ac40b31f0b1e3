import type { Protocol } from 'devtools-protocol'
import type { DevtoolsConnection, DevtoolsSession } from './devtools-connection'
import type { GestureGate } from './gesture-gate'
import { type PageReport, parsePageReport } from './page-report'

export const REPORT_NAME = 'orvantaRuntimeReport'
/** Gestures have their own binding, because a frame can tamper with the content of a report. */
export const GESTURE_NAME = 'orvantaRuntimeGesture'
const AUTO_ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }

export interface AttachedPage {
  readonly browser: DevtoolsSession
  readonly page: DevtoolsSession
  readonly targetId: string
}

export interface DocumentWatcher {
  /** Runs in every document before its own scripts. */
  readonly script: string
  /** The frame whose reports are trusted. */
  readonly mainFrameId: string
  /** The gate that all frames of the window share. */
  readonly gestures: GestureGate
  onReport(report: PageReport): void
  /** Called when a subframe asks for a new window, the only report that subframes may make. */
  onSubframeWindowRequest(url: string): void
}

export interface PageHandlers {
  onClosed(): void
  claimPage(page: Protocol.Target.AttachedToTargetEvent): boolean
  /** Called when the user or another program, not one of our pages, opened a page. */
  onOutsidePage(url: string): void
}

/**
 * Attaches to the browser's first page. Later pages are closed before they load, unless claimed.
 */
export async function attachToPage(
  connection: DevtoolsConnection,
  { onClosed, claimPage, onOutsidePage }: PageHandlers,
): Promise<AttachedPage> {
  const browser = connection.session()
  const first = new Promise<{ sessionId: string; targetId: string }>((resolve) => {
    let isFirst = true
    browser.on('Target.attachedToTarget', (attached) => {
      const { sessionId, targetInfo } = attached
      if (isFirst) resolve({ sessionId, targetId: targetInfo.targetId })
      else if (targetInfo.url.startsWith('devtools:')) resume(connection.session(sessionId))
      else if (!claimPage(attached)) {
        closePopup(connection, attached)
        // The URL of a page that another page opens is still empty here.
        if (targetInfo.url && !targetInfo.openerId) onOutsidePage(targetInfo.url)
      }
      isFirst = false
    })
  })
  await browser.send('Target.setAutoAttach', {
    ...AUTO_ATTACH,
    filter: [{ type: 'page' }, { exclude: true }],
  })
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
  watcher: DocumentWatcher,
): Promise<void> {
  const requestWindow = (url: string, hasActivation: boolean) => {
    if (watcher.gestures.tryConsume(hasActivation)) watcher.onSubframeWindowRequest(url)
  }
  // Same-site frames share the page's session, so tell them apart by execution context.
  const mainContexts = new Set<number>()
  frame.on('Runtime.executionContextsCleared', () => mainContexts.clear())
  frame.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.auxData?.frameId === watcher.mainFrameId) mainContexts.add(context.id)
  })
  frame.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name === GESTURE_NAME) return watcher.gestures.onGesture()
    const report = name === REPORT_NAME && parsePageReport(payload)
    if (!report) return
    if (mainContexts.has(executionContextId)) watcher.onReport(report)
    else if (report.type === 'new-window') requestWindow(report.url, false)
  })
  // This reports the windows that the script cannot intercept; `attachToPage` closes them.
  frame.on('Page.windowOpen', ({ url, userGesture }) => {
    if (userGesture) requestWindow(url, true)
  })
  frame.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const inner = connection.session(sessionId)
    if (targetInfo.type !== 'iframe') return resume(inner)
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
    frame.send('Runtime.addBinding', { name: GESTURE_NAME }),
    frame.send('Page.addScriptToEvaluateOnNewDocument', { source: watcher.script }),
    // Auto-attach has no target filter: an excluded worker would be paused and never resumed.
    frame.send('Target.setAutoAttach', AUTO_ATTACH),
    frame.send('Runtime.runIfWaitingForDebugger'),
  ])
}

function closePopup(
  connection: DevtoolsConnection,
  { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
): void {
  connection
    .session()
    .send('Target.closeTarget', { targetId: targetInfo.targetId })
    .catch(() => {
      // The target has already closed.
    })
  // A popup that can access its opener is paused on the opener's thread, which would stay frozen.
  if (targetInfo.canAccessOpener) resume(connection.session(sessionId))
}

function resume(target: DevtoolsSession): void {
  target.send('Runtime.runIfWaitingForDebugger').catch(() => {
    // The target has already closed.
  })
}
