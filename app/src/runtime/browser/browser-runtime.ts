/*
 * Runs the application in an installed browser, tying together the page server, the bridge, the
 * window and the shutdown. The calls depend on an order: registerScheme sets the URL mapping that
 * whenReady, handleScheme and createWindow require, and whenReady finds the browser and starts the
 * server that a window's launch uses. One random secret is shared by the server, the page script
 * and a cookie. Quitting first emits a before-quit event that listeners can cancel, then closes
 * the window, the server and the single-instance lock before it calls onExit.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Server } from 'node:net'
import { join } from 'node:path'
import { runDetached } from '../../run-detached'
import type {
  DesktopRuntime,
  RuntimeEvents,
  RuntimeFolders,
  RuntimeWindow,
  SchemeRequest,
  StringEncryption,
  WindowSettings,
} from '../desktop-runtime'
import { Listeners } from '../listeners'
import { createBridgeServer } from './bridge-server'
import { BrowserWindow } from './browser-window'
import { createWindowCookies } from './cookie-store'
import { findBrowser } from './find-browser.mjs'
import { launchBrowser } from './launch-browser'
import { buildPageScript } from './page-script'
import { type PageServer, SECRET_NAME, startPageServer } from './page-server'
import { grantPermissions } from './permissions'
import { returnsToScheme } from './sign-in-window'
import { chooseFolder, chooseSaveFile } from './system/file-dialogs'
import { openExternal, openInBrowser, showInFolder } from './system/open-external'
import { registerExternalProtocolClient } from './system/protocol-client'
import { runtimeFolders } from './system/runtime-folders'
import { requestSingleInstance } from './system/single-instance'
import { createStringEncryption, systemKey } from './system/string-encryption'
import { createUrlMapping, type UrlMapping } from './url-mapping'

export interface BrowserRuntimeOptions {
  readonly applicationFolder: string
  readonly environment: NodeJS.ProcessEnv
  readonly launchArguments: readonly string[]
  /** Called once everything that the runtime started has exited. */
  onExit(): void
}

/** Shows the application's window in the Chromium-family browser of this machine. */
export class BrowserRuntime implements DesktopRuntime {
  readonly version: string
  readonly isPackaged = false
  readonly platform = process.platform
  readonly drawsWindowButtons = false
  readonly folders: RuntimeFolders
  readonly launchArguments: readonly string[]
  readonly bridge = createBridgeServer()
  readonly cookies = createWindowCookies()
  readonly encryption: StringEncryption

  readonly #options: BrowserRuntimeOptions
  readonly #headless: boolean
  readonly #events = new Listeners<RuntimeEvents>()
  /** A per-launch secret that distinguishes our pages from other local clients. */
  readonly #secret = randomBytes(32).toString('hex')
  #urls: UrlMapping | undefined
  /**
   * Answers 404 until handleScheme replaces it.
   */
  #schemeHandler = async (_request: SchemeRequest) => new Response(null, { status: 404 })
  /**
   * Denies everything until a handler is set. The field is read when a window is prepared, so a
   * handler set later does not reach the permissions granted to that window.
   */
  #permissionHandler = (_permission: string) => false
  #lock: Server | undefined
  #server: PageServer | undefined
  #browser: string | undefined
  #browserProcess: number | undefined
  #window: BrowserWindow | undefined
  /** Whether the system delivers links of our scheme to this application. */
  #receivesDeepLinks = Promise.resolve(true)
  #lastWindowId = 0
  /**
   * True from the start of a shutdown, and reset if the page refuses to close. While it is true, a
   * closed window does not emit all-windows-closed.
   */
  #isQuitting = false
  /**
   * Outlives a canceled before-quit, so the quit that follows once running images have finished is
   * still a forced one. Only cancelQuit clears it.
   */
  #isQuitForced = false

  constructor(options: BrowserRuntimeOptions) {
    const { applicationFolder, environment, launchArguments } = options
    this.#options = options
    this.#headless = environment.ORVANTA_RUNTIME_HEADLESS === '1'
    this.folders = runtimeFolders(environment, this.#headless)
    this.launchArguments = launchArguments
    // Headless runs are tests and must not touch the user's key store.
    this.encryption = createStringEncryption(this.#headless ? () => undefined : systemKey)
    this.version = readVersion(applicationFolder)
  }

  registerScheme(scheme: string): void {
    this.#urls = createUrlMapping(scheme)
  }

  /**
   * Resolves to false if no lock was obtained. The callback handles the launch arguments of later
   * instances, and its answer tells whether this one took them over.
   */
  async requestSingleInstance(): Promise<boolean> {
    this.#lock = await requestSingleInstance(
      this.folders.userData,
      this.launchArguments,
      (launchArguments) => {
        // Too late to reopen: the window is closed and its browser is exiting.
        if (this.#isQuitting && this.#window?.isDestroyed()) return 'rejected'
        this.#events.emit('second-instance', launchArguments)
        // On macOS, launching a running application asks it for a window.
        if (this.platform === 'darwin') this.#events.emit('activate')
        return 'accepted'
      },
    )
    return this.#lock !== undefined
  }

  async registerExternalProtocolClient(scheme: string): Promise<void> {
    const { applicationFolder, environment } = this.#options
    // After this return #receivesDeepLinks keeps its initial true, so a headless openExternal
    // prints the URL instead of opening a sign-in window.
    if (this.#headless && environment.ORVANTA_RUNTIME_REGISTER_SCHEME !== '1') return
    // The link handler has to start the same script with the same Node executable as this process.
    const command = [process.execPath, process.argv[1] ?? '']
    const icon = join(applicationFolder, 'assets', 'icon.png')
    const registration = registerExternalProtocolClient({ scheme, command, icon }, environment)
    // The caller gets the error below. Here a failure only makes sign-in use its own window.
    this.#receivesDeepLinks = registration.catch(() => false)
    await registration
  }

  on<Event extends keyof RuntimeEvents>(event: Event, listener: RuntimeEvents[Event]): () => void {
    return this.#events.on(event, listener)
  }

  isReady(): boolean {
    return this.#server !== undefined
  }

  /**
   * Checks for a browser and a display before it starts the server, so a machine that lacks either
   * fails with a readable message and leaves nothing running. isReady turns true only once the
   * server has started.
   */
  async whenReady(): Promise<void> {
    const { environment } = this.#options
    this.#browser = findBrowser(environment)
    if (!this.#browser) {
      throw new Error(
        'No browser found: install Chromium, Chrome or Edge, or name one in ORVANTA_RUNTIME_BROWSER.',
      )
    }
    if (!this.#headless && !hasDisplay(environment)) {
      throw new Error(
        'No display found: start from a desktop session, or set ORVANTA_RUNTIME_HEADLESS=1 to run without a window.',
      )
    }
    this.#server = await startPageServer({
      urls: this.#requireUrlMapping(),
      secret: this.#secret,
      bridge: this.bridge,
      handle: (request) => this.#serve(request),
      // Passed as a function because no window exists yet, and a later window has another id.
      currentWindowId: () => this.#window?.id,
    })
  }

  quit(): void {
    let canceled = false
    const cancel = () => {
      canceled = true
    }
    // The flag is read as soon as emit returns, so a listener must call cancel synchronously. One
    // that needs to wait cancels first and calls quit again later, as the quit guard does.
    this.#events.emit('before-quit', { cancel })
    if (!canceled) this.#shutDown().catch((error) => console.error('Quitting failed:', error))
  }

  /** Like `quit`, but the page only saves its work and asks the user nothing. */
  forceQuit(): void {
    this.#isQuitForced = true
    this.quit()
  }

  cancelQuit(): void {
    // Without this reset, the next time the user closes the window, the closed listener would take
    // it for a forced quit and quit again.
    this.#isQuitForced = false
  }

  handleScheme(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): void {
    if (scheme !== this.#urls?.scheme) throw new Error(`"${scheme}" is not registered`)
    this.#schemeHandler = handler
  }

  /**
   * Allows one window at a time; a new one may follow only when the previous one is destroyed. Ids
   * count up from 1 and are not reused, so pushes for an old window cannot reach its successor.
   */
  createWindow(settings: WindowSettings): BrowserWindow {
    const previous = this.#window
    if (previous && !previous.isDestroyed()) throw new Error('A window already exists')
    const urls = this.#requireUrlMapping()
    const id = ++this.#lastWindowId
    const window = new BrowserWindow({
      id,
      settings,
      urls,
      headless: this.#headless,
      secret: this.#secret,
      pageScript: buildPageScript({
        applicationFolder: this.#options.applicationFolder,
        bridgeScript: settings.bridgeScript,
        scheme: urls.scheme,
        secret: this.#secret,
        environment: this.#options.environment,
      }),
      // Relies on whenReady having set #browser and #server, which the non-null assertions below
      // take for granted.
      launch: async (initialWindow) => {
        // Two browsers can't share a profile.
        await previous?.exited
        const browser = await launchBrowser(
          {
            executable: this.#browser!,
            profileFolder: join(this.folders.userData, 'browser'),
            downloadsFolder: this.#headless ? await this.folders.downloads() : undefined,
            headless: this.#headless,
            debugPort: this.#options.environment.ORVANTA_RUNTIME_DEBUG_PORT,
          },
          { domain: urls.domain, port: this.#server!.port },
          initialWindow,
        )
        // Kept for the file dialogs, which receive it as their window process.
        this.#browserProcess = browser.processId
        await this.#server!.openBridge()
        return browser
      },
      // Sets the secret's cookie, attaches the cookie store and grants permissions in parallel, so
      // none of the three may depend on another.
      prepare: (browser, page) =>
        Promise.all([
          browser.send('Storage.setCookies', { cookies: [secretCookie(urls, this.#secret)] }),
          this.cookies.attach(browser, page),
          grantPermissions(browser, `http://app.${urls.domain}`, this.#permissionHandler),
        ]),
      push: (channel, payload) => this.bridge.push(id, channel, payload),
      onDeepLink: (url) => this.#events.emit('open-link', url),
      openInBrowser: (url) => {
        if (this.#headless) console.log(`open-external ${url}`)
        else runDetached(`Opening ${url}`, () => openInBrowser(url, this.#browser!))
      },
    })
    // Three cases: during a shutdown nothing is left to do here, since #shutDown itself goes on;
    // after a forced quit that the page had held up, the quit starts again; otherwise the
    // listeners decide what a closed window means.
    window.on('closed', () => {
      this.cookies.close()
      if (this.#isQuitting) return
      // The page delayed a forced quit to save its work. On macOS nothing else would resume it.
      if (this.#isQuitForced) this.quit()
      else this.#events.emit('all-windows-closed')
    })
    this.#window = window
    return window
  }

  setPermissionRequestHandler(handler: (permission: string) => boolean): void {
    this.#permissionHandler = handler
  }

  async chooseFolder(_owner: RuntimeWindow | undefined, { title }: { title: string }) {
    return chooseFolder(title, await this.#dialogSettings())
  }

  async chooseSaveFile(
    _owner: RuntimeWindow | undefined,
    { title, defaultPath }: { title: string; defaultPath: string },
  ) {
    return chooseSaveFile(title, defaultPath, await this.#dialogSettings())
  }

  async openExternal(url: string): Promise<void> {
    // The sign-in window is used only if the link returns to our scheme and the system would not
    // deliver it. For example, when registration has failed, #receivesDeepLinks resolves to false
    // and such a URL opens in the application's own window; with no window present, it takes the
    // usual path below.
    const needsSignInWindow =
      returnsToScheme(url, this.#requireUrlMapping().scheme) && !(await this.#receivesDeepLinks)
    if (needsSignInWindow && this.#window) await this.#window.openSignInWindow(url)
    else if (this.#headless) console.log(`open-external ${url}`)
    else await openExternal(url, this.#browser!)
  }

  showInFolder(filePath: string): void {
    if (this.#headless) console.log(`show-in-folder ${filePath}`)
    else showInFolder(filePath).catch((error) => console.error(error))
  }

  async #dialogSettings() {
    return {
      downloads: await this.folders.downloads(),
      interactive: !this.#headless,
      windowProcess: this.#browserProcess,
    }
  }

  /** Serves a scheme request, or the window's icon, which the browser loads as the favicon. */
  async #serve(request: SchemeRequest): Promise<Response> {
    // Yields a falsy value for other paths and also when the window has no icon, so a favicon
    // request then goes to the scheme handler.
    const icon = new URL(request.url).pathname === '/favicon.ico' && this.#window?.icon
    if (!icon) return this.#schemeHandler(request)
    return new Response(await readFile(icon), { headers: { 'Content-Type': 'image/png' } })
  }

  #requireUrlMapping(): UrlMapping {
    if (!this.#urls) throw new Error('No scheme is registered')
    return this.#urls
  }

  async #shutDown(): Promise<void> {
    // The flag is set before the first await, so a second quit during requestClose returns here
    // instead of asking the page twice.
    if (this.#isQuitting) return
    this.#isQuitting = true
    // A page with unsaved work cancels the quit, and closes its window once it has saved.
    this.#isQuitting = (await this.#window?.requestClose({ forced: this.#isQuitForced })) ?? true
    // If requestClose answered false, the flag is false again and a later quit can start over.
    // With no window at all, the result defaults to true and the shutdown goes on.
    if (!this.#isQuitting) return
    // The server and the lock stay open until the browser has exited. Until then the page can
    // still reach the host, and a newly launched instance still finds this one.
    await this.#window?.exited
    this.#server?.close()
    this.#lock?.close()
    this.#options.onExit()
  }
}

/** The secret's cookie for all of the application's hosts. SameSite keeps it from other sites. */
function secretCookie({ domain }: UrlMapping, value: string) {
  // The domain covers subdomains too, such as the app host that receives the permissions.
  const scope = { domain: `.${domain}`, path: '/', httpOnly: true, sameSite: 'Strict' as const }
  return { name: SECRET_NAME, value, ...scope }
}

function hasDisplay(environment: NodeJS.ProcessEnv): boolean {
  // Only Linux is checked, where either an X11 or a Wayland display is enough; an empty variable
  // counts as unset.
  return process.platform !== 'linux' || !!(environment.DISPLAY || environment.WAYLAND_DISPLAY)
}

function readVersion(applicationFolder: string): string {
  // Reads the package.json one level above the application folder. A missing or malformed file
  // throws, and so the constructor fails.
  return JSON.parse(readFileSync(join(applicationFolder, '..', 'package.json'), 'utf8')).version
}
