import { setTimeout as delay } from 'node:timers/promises'
import { FORCED_QUIT_EVENT } from '../../../../contract/forced-quit'
import type { RuntimeWindow, WindowEvents, WindowSettings } from '../desktop-runtime'
import { Listeners } from '../listeners'
import { type AttachedPage, attachToPage, watchDocuments } from './attach-page'
import { blankPageDataUrl, blankPageHtml } from './blank-page'
import type { DevtoolsSession } from './devtools-connection'
import { createGestureGate } from './gesture-gate'
import { interceptRequests } from './intercept-requests'
import type { Browser, InitialWindow } from './launch-browser'
import type { PageReport } from './page-report'
import { SignInWindow } from './sign-in-window'
import type { UrlMapping } from './url-mapping'
import { watchDownloads } from './watch-downloads'
import { enforceMinimumSize, fitOntoScreen } from './window-size'

const CLOSE_TIMEOUT_MS = 10_000
const UNLOAD_TIMEOUT_MS = 1000

export interface BrowserWindowDeps {
  readonly id: number
  readonly settings: WindowSettings
  readonly urls: UrlMapping
  readonly secret: string
  /** Runs in every document of the window. */
  readonly pageScript: string
  readonly headless: boolean
  launch(window: InitialWindow): Promise<Browser>
  /** Further setup of a new browser before its first navigation. */
  prepare(browser: DevtoolsSession, page: DevtoolsSession): Promise<unknown>
  push(channel: string, payload: unknown): void
  onDeepLink(url: string): void
  /** Opens the URL in the user's own browser. */
  openInBrowser(url: string): void
}

/** The application's window. It owns a browser process, which exits when the window closes. */
export class BrowserWindow implements RuntimeWindow {
  readonly id: number
  readonly icon: string
  /** Resolves once the browser has exited. */
  readonly exited: Promise<void>
  readonly #deps: BrowserWindowDeps
  readonly #events = new Listeners<WindowEvents & { 'unload-blocked': () => void }>()
  readonly #browser: Promise<Browser>
  readonly #page: Promise<AttachedPage>
  /** Pending navigations started by `loadUrl`, which bypass "will-navigate". */
  #hostLoads: string[] = []
  /** Set by a load of the host until its page has loaded. */
  #resetsHistory = false
  #loadCount = 0
  /** The navigation that the page blocked in `beforeunload`. */
  #blockedNavigation: string | undefined
  #signInWindow: SignInWindow | undefined
  #hidden = false
  #destroyed = false

  constructor(deps: BrowserWindowDeps) {
    this.id = deps.id
    this.icon = deps.settings.icon
    this.#deps = deps
    const { width, height } = deps.settings
    this.#browser = deps.launch({ url: blankPageDataUrl(deps.settings), width, height })
    this.#page = this.#browser.then((browser) => this.#open(browser))
    this.#page.catch((error) => this.#fail(error))
    this.exited = this.#browser
      .then((browser) => browser.exited)
      // Let a setup failure be logged before the window counts as closed.
      .then(() => this.#page)
      .catch(() => {})
      .then(() => this.#markClosed())
  }

  async loadUrl(url: string): Promise<void> {
    const { page } = await this.#page
    const load = ++this.#loadCount
    const browserUrl = this.#deps.urls.toBrowser(url)
    const request = withoutFragment(browserUrl)
    this.#hostLoads.push(request)
    const { errorText } = await page
      .send('Page.navigate', { url: browserUrl })
      .finally(() => this.#hostLoads.splice(this.#hostLoads.indexOf(request), 1))
    if (!errorText) this.#resetsHistory = true
    // Being superseded by a later load is not a failure, nor is a page that saves its work first.
    const isSuperseded = load !== this.#loadCount
    const isPostponed = this.#blockedNavigation === browserUrl
    if (errorText && !isSuperseded && !isPostponed) throw new Error(`${url}: ${errorText}`)
  }

  show(): void {
    this.focus()
  }

  restore(): void {
    this.#runCommand(async ({ browser, targetId }) => {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
      if (bounds.windowState !== 'minimized') return
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    })
  }

  /** Focuses the sign-in window if one is open, otherwise this window. */
  focus(): void {
    this.#runCommand(({ browser, targetId }) =>
      browser.send('Target.activateTarget', { targetId: this.#signInWindow?.targetId ?? targetId }),
    )
  }

  async openSignInWindow(url: string): Promise<void> {
    await this.#page
    await this.#signInWindow?.open(url)
  }

  /** A fully covered window also counts as minimized; `restore` does nothing for it. */
  isMinimized(): boolean {
    return this.#hidden
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  push(channel: string, payload: unknown): void {
    this.#deps.push(channel, payload)
  }

  on<Event extends keyof WindowEvents>(event: Event, listener: WindowEvents[Event]): () => void {
    return this.#events.on(event, listener as never)
  }

  openDeveloperTools(): void {
    if (this.#deps.headless) return
    this.#runCommand(({ browser, targetId }) => browser.send('Target.openDevTools', { targetId }))
  }

  /** Closes the window. Resolves false if the page blocks that in `beforeunload`. */
  async requestClose({ forced = false } = {}): Promise<boolean> {
    if (this.#destroyed) return true
    const closed = new Promise<boolean>((resolve) => {
      this.#events.on('closed', () => resolve(true))
      this.#events.on('unload-blocked', () => resolve(false))
    })
    this.#runCommand(async ({ page }) => {
      const expression = `dispatchEvent(new Event('${FORCED_QUIT_EVENT}'))`
      try {
        if (forced) await page.send('Runtime.evaluate', { expression })
        await page.send('Page.close')
      } catch {
        // The page is gone or in the middle of a navigation.
        this.#destroy()
      }
    })
    // A hung page must not block the quit.
    const timer = setTimeout(() => this.#destroy(), CLOSE_TIMEOUT_MS)
    return closed.finally(() => clearTimeout(timer))
  }

  async #open({ connection, exited }: Browser): Promise<AttachedPage> {
    const { settings, urls, secret, pageScript, prepare, onDeepLink, openInBrowser } = this.#deps
    const signInWindow = new SignInWindow(connection, urls.scheme, onDeepLink)
    this.#signInWindow = signInWindow
    const attached = await Promise.race([
      attachToPage(connection, {
        onClosed: () => this.#destroy(),
        claimPage: (page) => signInWindow.claim(page),
        // macOS hands links from other programs, and our own external URLs, to any running process
        // of the default browser, which can be this one.
        onOutsidePage: openInBrowser,
      }),
      rejectOnExit(exited),
    ])
    const { browser, page, targetId } = attached
    const blankPage = { url: `http://app.${urls.domain}/blank`, html: blankPageHtml(settings) }
    this.#watch(page, targetId, blankPage.url)
    watchDownloads(page, (download) => this.#events.emit('download-finished', download))
    await Promise.all([
      watchDocuments(connection, page, {
        script: pageScript,
        gestures: createGestureGate(),
        onReport: (report) => this.#handleReport(report),
        mainFrameId: targetId,
        onSubframeWindowRequest: (url) => this.#requestWindow(url, true),
      }),
      prepare(browser, page),
      interceptRequests(page, {
        urls,
        secret,
        mainFrameId: targetId,
        blankPage,
        mayNavigate: (url) => this.#hostLoads.includes(url) || this.#mayNavigate(url),
      }),
      // A failure is only logged: the window is usable at any size.
      fitOntoScreen(attached, settings).catch((error) => console.error(error)),
    ])
    // The browser shows white while it changes to another origin. A blank page of the application's
    // origin gets that over with before the first real page loads.
    await page.send('Page.navigate', { url: blankPage.url })
    return attached
  }

  #watch(page: DevtoolsSession, mainFrameId: string, blankUrl: string): void {
    const { toHost } = this.#deps.urls
    const isPage = (url: string) =>
      !url.startsWith('data:') && url !== 'about:blank' && url !== blankUrl
    let currentUrl = ''
    let startedNavigation: string | undefined
    page.on('Page.frameStartedNavigating', ({ frameId, url }) => {
      if (frameId === mainFrameId) startedNavigation = url
    })
    // `location.reload()` runs `beforeunload` before its navigation starts.
    page.on('Page.frameRequestedNavigation', ({ frameId, url, reason }) => {
      if (frameId === mainFrameId && reason === 'reload') startedNavigation = url
    })
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === mainFrameId) startedNavigation = undefined
    })
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== mainFrameId) return
      currentUrl = frame.url
      if (isPage(currentUrl)) this.#events.emit('did-navigate', toHost(currentUrl))
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === mainFrameId) this.#events.emit('did-navigate-in-page', toHost(url))
    })
    page.on('Page.loadEventFired', () => {
      if (!isPage(currentUrl)) return
      // Browsers honor `beforeunload` only after a user gesture, so simulate one.
      this.#runCommand(() => page.send('Runtime.evaluate', { expression: '0', userGesture: true }))
      // Back must not lead to the blank initial page, nor from a signed-in page to the login page.
      if (this.#resetsHistory) this.#runCommand(() => page.send('Page.resetNavigationHistory'))
      this.#resetsHistory = false
      this.#events.emit('load-finished')
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      this.#blockedNavigation = startedNavigation
      startedNavigation = undefined
      this.#runCommand(() => page.send('Page.handleJavaScriptDialog', { accept: false }))
      // The browser ignores another request to close until the page has left `beforeunload`. A page
      // that is busy after that, for example with saving its work, must not count as hung.
      this.#runCommand(() =>
        Promise.race([
          page.send('Runtime.evaluate', { expression: '0' }),
          delay(UNLOAD_TIMEOUT_MS),
        ]).finally(() => this.#events.emit('unload-blocked')),
      )
    })
  }

  #handleReport(report: PageReport): void {
    if (report.type === 'new-window') this.#requestWindow(report.url, false)
    else if (report.type === 'navigate') this.#navigateFromPage(report.url)
    else if (report.type === 'focus') this.#events.emit('focus')
    else if (report.type === 'visibility') this.#hidden = report.hidden
    else if (report.type === 'resized') {
      this.#runCommand((attached) => enforceMinimumSize(attached, this.#deps.settings))
    } else if (report.type === 'close') this.#continueAfterUnload()
  }

  /** The page has saved its work: continue the navigation or close that it blocked. */
  #continueAfterUnload(): void {
    const url = this.#blockedNavigation
    this.#blockedNavigation = undefined
    if (url) this.#runCommand(() => this.loadUrl(this.#deps.urls.toHost(url)))
    else this.#destroy()
  }

  #requestWindow(url: string, fromSubframe: boolean): void {
    this.#events.emit('new-window', { url: this.#deps.urls.toHost(url), fromSubframe })
  }

  #navigateFromPage(url: string): void {
    const { urls } = this.#deps
    if (this.#mayNavigate(url) && urls.toBrowser(url) !== url) {
      this.loadUrl(url).catch((error) => console.error(error.message))
    }
  }

  #mayNavigate(browserUrl: string): boolean {
    let allowed = true
    const cancel = () => {
      allowed = false
    }
    this.#events.emit('will-navigate', { url: this.#deps.urls.toHost(browserUrl), cancel })
    return allowed
  }

  /** Runs a command without waiting for it. Failures after the window has closed are expected. */
  #runCommand(action: (attached: AttachedPage) => Promise<unknown>): void {
    this.#page.then(action).catch((error) => {
      if (!this.#destroyed) console.error(error.message)
    })
  }

  async #fail(error: Error): Promise<void> {
    if (this.#destroyed) return
    const messages = await this.#browser.then(
      (browser) => browser.recentStderr,
      () => [],
    )
    console.error(['The browser could not show the window.', error.message, ...messages].join('\n'))
    process.exitCode = 1
    this.#destroy()
  }

  #destroy(): void {
    this.#markClosed()
    // A browser that failed to launch needs no closing.
    this.#browser.then((browser) => browser.close()).catch(() => {})
  }

  #markClosed(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#events.emit('closed')
  }
}

async function rejectOnExit(exited: Promise<void>): Promise<never> {
  await exited
  throw new Error('The browser exited before it opened a page.')
}

function withoutFragment(url: string): string {
  return url.split('#', 1)[0]!
}
