import type { Protocol } from 'devtools-protocol'
import { runDetached } from '../../run-detached'
import type { DevtoolsConnection, DevtoolsSession } from './devtools-connection'

const WINDOW_SIZE = { width: 960, height: 760 }

/** Whether the URL's query carries a link of the scheme, however often it was percent-encoded. */
export function returnsToScheme(url: string, scheme: string): boolean {
  return new RegExp(`${scheme}(?::|%(?:25)*3A)`, 'i').test(new URL(url).search)
}

/**
 * Stands in for the system browser where the system cannot deliver deep links. The page opens in a
 * browser context of its own, without the bridge, the secret or the main window's cookies.
 */
export class SignInWindow {
  readonly #connection: DevtoolsConnection
  readonly #browser: DevtoolsSession
  readonly #scheme: string
  readonly #onDeepLink: (url: string) => void
  #current: { browserContextId: string; url: string; targetId?: string } | undefined

  constructor(connection: DevtoolsConnection, scheme: string, onDeepLink: (url: string) => void) {
    this.#connection = connection
    this.#browser = connection.session()
    this.#scheme = scheme
    this.#onDeepLink = onDeepLink
    this.#browser.on('Target.detachedFromTarget', ({ targetId }) => {
      if (targetId === this.targetId) this.#close()
    })
  }

  /** Undefined while the window is closed. */
  get targetId(): string | undefined {
    return this.#current?.targetId
  }

  /** Replaces a window that is already open, since only the newest sign-in can succeed. */
  async open(url: string): Promise<void> {
    const { browserContextId } = await this.#browser.send('Target.createBrowserContext', {})
    this.#close()
    this.#current = { browserContextId, url }
    // The page starts empty: `claim` navigates once it is watching the page. With "about:blank" the
    // browser would put the focus into its address bar, and keep it there.
    await this.#browser.send('Target.createTarget', {
      url: 'data:,',
      browserContextId,
      newWindow: true,
      ...WINDOW_SIZE,
    })
  }

  /** Takes over a new page if it is this window's own or one of its popups. */
  claim({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): boolean {
    const current = this.#current
    if (!current || targetInfo.browserContextId !== current.browserContextId) return false
    current.targetId ??= targetInfo.targetId

    const page = this.#connection.session(sessionId)
    // This event fires for links, scripts and HTTP redirects alike.
    page.on('Network.requestWillBeSent', ({ request, type }) => {
      const isDeepLink = type === 'Document' && request.url.startsWith(`${this.#scheme}://`)
      if (!isDeepLink || this.#current !== current) return
      this.#close()
      this.#onDeepLink(request.url)
    })
    runDetached('Opening the sign-in window', async () => {
      await Promise.all([
        page.send('Network.enable', {}),
        page.send('Runtime.runIfWaitingForDebugger'),
      ])
      if (targetInfo.targetId === current.targetId)
        await page.send('Page.navigate', { url: current.url })
    })
    return true
  }

  #close(): void {
    if (!this.#current) return
    const { browserContextId } = this.#current
    this.#current = undefined
    this.#browser.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {
      // The browser is exiting.
    })
  }
}
