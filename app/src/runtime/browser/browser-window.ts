import type { RuntimeWindow, WindowEvents, WindowSettings } from '../desktop-runtime'
import { Listeners } from '../listeners'
import type { DevtoolsSession } from './devtools-connection'
import { guardRequests } from './guard-requests'
import type { Browser, FirstWindow } from './launch-browser'
import { type OpenedPage, openPage, watchDocuments } from './open-page'
import type { PageReport } from './page/page-settings'
import type { PageAddresses } from './page-addresses'

const CLOSE_TIMEOUT_MS = 10_000

export interface WindowParts {
  readonly id: number
  readonly settings: WindowSettings
  readonly addresses: PageAddresses
  readonly secret: string
  /** Runs in every document of the window. */
  readonly pageScript: string
  readonly headless: boolean
  launch(window: FirstWindow): Promise<Browser>
  /** What else a new browser needs before it shows a page. */
  prepare(browser: DevtoolsSession, page: DevtoolsSession): Promise<unknown>
  push(channel: string, payload: unknown): void
}

/** The application's window: the one window of a browser process of its own, which ends with it. */
export class BrowserWindow implements RuntimeWindow {
  readonly id: number
  readonly icon: string
  /** Settles once the browser has ended. */
  readonly ended: Promise<void>
  readonly #parts: WindowParts
  readonly #events = new Listeners<WindowEvents & { stayed: () => void }>()
  readonly #browser: Promise<Browser>
  readonly #page: Promise<OpenedPage>
  /** Addresses on their way that the host itself asked for. */
  #hostLoads: string[] = []
  #loadCount = 0
  /** Where the window was to go when its page asked to stay for its unsaved work. */
  #heldNavigation: string | undefined
  #hidden = false
  #destroyed = false

  constructor(parts: WindowParts) {
    this.id = parts.id
    this.icon = parts.settings.icon
    this.#parts = parts
    this.#browser = parts.launch(firstWindow(parts.settings))
    this.#page = this.#browser.then((browser) => this.#open(browser))
    this.#page.catch((error) => this.#fail(error))
    this.ended = this.#browser
      .then((browser) => browser.ended)
      // A page that failed says why before the window is gone.
      .then(() => this.#page)
      .catch(() => {})
      .then(() => this.#close())
  }

  async loadUrl(url: string): Promise<void> {
    const { page } = await this.#page
    const load = ++this.#loadCount
    const address = this.#parts.addresses.toBrowser(url)
    const request = withoutFragment(address)
    this.#hostLoads.push(request)
    const { errorText } = await page
      .send('Page.navigate', { url: address })
      .finally(() => this.#hostLoads.splice(this.#hostLoads.indexOf(request), 1))
    // A later load that took this one's place is no failure.
    if (errorText && load === this.#loadCount) throw new Error(`${url}: ${errorText}`)
  }

  show(): void {
    this.focus()
  }

  restore(): void {
    this.#withBounds(async (browser, windowId, { windowState }) => {
      if (windowState !== 'minimized') return
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    })
  }

  focus(): void {
    this.#tell(({ browser, targetId }) => browser.send('Target.activateTarget', { targetId }))
  }

  /** True as well while other windows cover this one; `restore` then changes nothing. */
  isMinimized(): boolean {
    return this.#hidden
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  push(channel: string, payload: unknown): void {
    this.#parts.push(channel, payload)
  }

  on<Event extends keyof WindowEvents>(event: Event, listener: WindowEvents[Event]): () => void {
    return this.#events.on(event, listener as never)
  }

  openDeveloperTools(): void {
    if (this.#parts.headless) return
    this.#tell(({ browser, targetId }) => browser.send('Target.openDevTools', { targetId }))
  }

  /** Asks the page; false when it stays for its unsaved work. */
  async requestClose(): Promise<boolean> {
    if (this.#destroyed) return true
    const answer = new Promise<boolean>((resolve) => {
      this.#events.on('closed', () => resolve(true))
      this.#events.on('stayed', () => resolve(false))
    })
    this.#tell(({ page }) =>
      // A page that can't be asked is gone, or was asked when the next one came.
      page.send('Page.close').catch(() => this.#end()),
    )
    // One that hangs must not hold back the end of the application.
    const timer = setTimeout(() => this.#end(), CLOSE_TIMEOUT_MS)
    return answer.finally(() => clearTimeout(timer))
  }

  async #open({ connection, ended }: Browser): Promise<OpenedPage> {
    const { addresses, secret, pageScript, prepare } = this.#parts
    const opened = await Promise.race([openPage(connection, () => this.#end()), failAfter(ended)])
    const { browser, page, targetId } = opened
    this.#watch(page, targetId)
    await Promise.all([
      watchDocuments(connection, page, {
        script: pageScript,
        onReport: (report) => this.#takeReport(report),
        onFrameReport: (report) => {
          if (report.type === 'new-window') this.#requestWindow(report.url)
        },
      }),
      prepare(browser, page),
      guardRequests(page, {
        addresses,
        secret,
        mainFrameId: targetId,
        mayNavigate: (url) => this.#hostLoads.includes(url) || this.#mayNavigate(url),
      }),
    ])
    return opened
  }

  #watch(page: DevtoolsSession, mainFrameId: string): void {
    const { toHost } = this.#parts.addresses
    const isPage = (url: string) => !url.startsWith('data:') && url !== 'about:blank'
    let shown = ''
    let isFirstLoad = true
    let startedNavigation: string | undefined
    page.on('Page.frameStartedNavigating', ({ frameId, url }) => {
      if (frameId === mainFrameId) startedNavigation = url
    })
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === mainFrameId) startedNavigation = undefined
    })
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== mainFrameId) return
      shown = frame.url
      if (isPage(shown)) this.#events.emit('did-navigate', toHost(shown))
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === mainFrameId) this.#events.emit('did-navigate-in-page', toHost(url))
    })
    page.on('Page.loadEventFired', () => {
      if (!isPage(shown)) return
      // Browsers heed a page's wish to stay only once the user has touched it.
      this.#tell(() => page.send('Runtime.evaluate', { expression: '0', userGesture: true }))
      // Behind the first page lies only the empty window.
      if (isFirstLoad) this.#tell(() => page.send('Page.resetNavigationHistory'))
      isFirstLoad = false
      this.#events.emit('load-finished')
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      this.#heldNavigation = startedNavigation
      this.#tell(() => page.send('Page.handleJavaScriptDialog', { accept: false }))
      this.#events.emit('stayed')
    })
  }

  #takeReport(report: PageReport): void {
    if (report.type === 'new-window') this.#requestWindow(report.url)
    else if (report.type === 'navigate') this.#followLink(report.url)
    else if (report.type === 'focus') this.#events.emit('focus')
    else if (report.type === 'visibility') this.#hidden = report.hidden
    else if (report.type === 'resized') this.#keepMinimumSize()
    else if (report.type === 'close') this.#leavePage()
  }

  /** A page that stayed is done with its work: now follows what it held back. */
  #leavePage(): void {
    const url = this.#heldNavigation
    this.#heldNavigation = undefined
    if (url) this.#tell(() => this.loadUrl(this.#parts.addresses.toHost(url)))
    else this.#end()
  }

  #requestWindow(url: string): void {
    this.#events.emit('new-window', this.#parts.addresses.toHost(url))
  }

  #followLink(url: string): void {
    const { addresses } = this.#parts
    if (this.#mayNavigate(url) && addresses.toBrowser(url) !== url) {
      this.loadUrl(url).catch((error) => console.error(error.message))
    }
  }

  #mayNavigate(browserUrl: string): boolean {
    let allowed = true
    const cancel = () => {
      allowed = false
    }
    this.#events.emit('will-navigate', { url: this.#parts.addresses.toHost(browserUrl), cancel })
    return allowed
  }

  #keepMinimumSize(): void {
    const { minWidth, minHeight } = this.#parts.settings
    this.#withBounds(async (browser, windowId, { windowState, width = 0, height = 0 }) => {
      if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return
      const bounds = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
      await browser.send('Browser.setWindowBounds', { windowId, bounds })
    })
  }

  #withBounds(
    action: (
      browser: DevtoolsSession,
      windowId: number,
      bounds: { windowState?: string; width?: number; height?: number },
    ) => Promise<void>,
  ): void {
    this.#tell(async ({ browser, targetId }) => {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
      await action(browser, windowId, bounds)
    })
  }

  /** For wishes that need no answer: a window that has just closed can't follow them. */
  #tell(action: (opened: OpenedPage) => Promise<unknown>): void {
    this.#page.then(action).catch((error) => {
      if (!this.#destroyed) console.error(error.message)
    })
  }

  async #fail(error: Error): Promise<void> {
    if (this.#destroyed) return
    const messages = await this.#browser.then(
      (browser) => browser.lastMessages,
      () => [],
    )
    console.error(['The browser could not show the window.', error.message, ...messages].join('\n'))
    process.exitCode = 1
    this.#end()
  }

  #end(): void {
    this.#close()
    // One that never started needs no end.
    this.#browser.then((browser) => browser.end()).catch(() => {})
  }

  #close(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#events.emit('closed')
  }
}

async function failAfter(ended: Promise<void>): Promise<never> {
  await ended
  throw new Error('It ended before it had a page.')
}

/** What shows until the first page is there. */
function firstWindow({ title, backgroundColor, width, height }: WindowSettings): FirstWindow {
  const page = `<title>${title}</title><body style="background:${backgroundColor}">`
  return { address: `data:text/html,${encodeURIComponent(page)}`, width, height }
}

function withoutFragment(url: string): string {
  return url.split('#', 1)[0]!
}
