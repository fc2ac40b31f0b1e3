import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Server } from 'node:net'
import { join } from 'node:path'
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
import { chooseFolder, chooseSaveFile } from './file-dialogs'
import { findBrowser } from './find-browser.mjs'
import { launchBrowser } from './launch-browser'
import { registerLinkHandler } from './link-handler'
import { openExternal, showInFolder } from './open-outside'
import { createPageAddresses, type PageAddresses } from './page-addresses'
import { buildPageScript } from './page-script'
import { type PageServer, SECRET_NAME, startPageServer } from './page-server'
import { grantPermissions } from './permissions'
import { runtimeFolders } from './runtime-folders'
import { requestSingleInstance } from './single-instance'
import { createStringEncryption, systemKey } from './string-encryption'

export interface BrowserRuntimeOptions {
  readonly applicationFolder: string
  readonly environment: NodeJS.ProcessEnv
  readonly launchArguments: readonly string[]
  /** Everything that the runtime started has ended. */
  onEnded(): void
}

/** Shows the application's window in the Chromium-family browser of this machine. */
export class BrowserRuntime implements DesktopRuntime {
  readonly version: string
  readonly isPackaged = false
  readonly platform = process.platform
  readonly folders: RuntimeFolders
  readonly launchArguments: readonly string[]
  readonly bridge = createBridgeServer()
  readonly cookies = createWindowCookies()
  readonly encryption: StringEncryption

  readonly #options: BrowserRuntimeOptions
  readonly #headless: boolean
  readonly #events = new Listeners<RuntimeEvents>()
  /** Tells this start's own pages from everything else on the machine. */
  readonly #secret = randomBytes(32).toString('hex')
  #addresses: PageAddresses | undefined
  #answerScheme = async (_request: SchemeRequest) => new Response(null, { status: 404 })
  #answerPermission = (_permission: string) => false
  #lock: Server | undefined
  #server: PageServer | undefined
  #browser: string | undefined
  #window: BrowserWindow | undefined
  #lastWindowId = 0
  #isQuitting = false

  constructor(options: BrowserRuntimeOptions) {
    const { applicationFolder, environment, launchArguments } = options
    this.#options = options
    this.#headless = environment.ORVANTA_RUNTIME_HEADLESS === '1'
    this.folders = runtimeFolders(environment, this.#headless)
    this.launchArguments = launchArguments
    // A run without a window is a test: the user's key store is not for it.
    this.encryption = createStringEncryption(this.#headless ? () => undefined : systemKey)
    this.version = readVersion(applicationFolder)
  }

  registerScheme(scheme: string): void {
    this.#addresses = createPageAddresses(scheme)
  }

  async requestSingleInstance(): Promise<boolean> {
    this.#lock = await requestSingleInstance(
      this.folders.userData,
      this.launchArguments,
      (launchArguments) => {
        // The window has closed for good; only its browser is still ending.
        if (this.#isQuitting && this.#window?.isDestroyed()) return 'refused'
        this.#events.emit('second-instance', launchArguments)
        // Starting a running application again is how its users there ask for a window.
        if (this.platform === 'darwin') this.#events.emit('activate')
        return 'taken'
      },
    )
    return this.#lock !== undefined
  }

  async registerLinkHandler(scheme: string): Promise<void> {
    if (this.#headless) return
    const { applicationFolder, environment } = this.#options
    const command = [process.execPath, process.argv[1] ?? '']
    const icon = join(applicationFolder, 'assets', 'icon.png')
    await registerLinkHandler({ scheme, command, icon }, environment)
  }

  on<Event extends keyof RuntimeEvents>(event: Event, listener: RuntimeEvents[Event]): () => void {
    return this.#events.on(event, listener)
  }

  isReady(): boolean {
    return this.#server !== undefined
  }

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
      addresses: this.#schemeAddresses(),
      secret: this.#secret,
      bridge: this.bridge,
      answer: (request) => this.#answer(request),
      currentWindowId: () => this.#window?.id,
    })
  }

  quit(): void {
    let cancelled = false
    const cancel = () => {
      cancelled = true
    }
    this.#events.emit('before-quit', { cancel })
    if (!cancelled) this.#end().catch((error) => console.error('Quitting failed:', error))
  }

  handleScheme(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): void {
    if (scheme !== this.#addresses?.scheme) throw new Error(`"${scheme}" is not registered`)
    this.#answerScheme = handler
  }

  createWindow(settings: WindowSettings): BrowserWindow {
    const previous = this.#window
    if (previous && !previous.isDestroyed()) throw new Error('There is a window already')
    const addresses = this.#schemeAddresses()
    const id = ++this.#lastWindowId
    const window = new BrowserWindow({
      id,
      settings,
      addresses,
      headless: this.#headless,
      secret: this.#secret,
      pageScript: buildPageScript({
        applicationFolder: this.#options.applicationFolder,
        bridgeScript: settings.bridgeScript,
        scheme: addresses.scheme,
        secret: this.#secret,
        environment: this.#options.environment,
      }),
      launch: async (first) => {
        // Two browsers can't share a profile.
        await previous?.ended
        const browser = launchBrowser(
          {
            executable: this.#browser!,
            profileFolder: join(this.folders.userData, 'browser'),
            downloadsFolder: this.folders.downloads,
            headless: this.#headless,
            debugPort: this.#options.environment.ORVANTA_RUNTIME_DEBUG_PORT,
          },
          { domain: addresses.domain, port: this.#server!.port },
          first,
        )
        await this.#server!.openBridge()
        return browser
      },
      prepare: (browser, page) =>
        Promise.all([
          browser.send('Storage.setCookies', { cookies: [secretCookie(addresses, this.#secret)] }),

          this.cookies.openIn(browser, page),
          grantPermissions(browser, `http://app.${addresses.domain}`, this.#answerPermission),
        ]),
      push: (channel, payload) => this.bridge.push(id, channel, payload),
    })
    window.on('closed', () => {
      this.cookies.close()
      if (!this.#isQuitting) this.#events.emit('all-windows-closed')
    })
    this.#window = window
    return window
  }

  answerPermissionRequests(answer: (permission: string) => boolean): void {
    this.#answerPermission = answer
  }

  async chooseFolder(_owner: RuntimeWindow | undefined, { title }: { title: string }) {
    return chooseFolder(title, this.#dialogSettings())
  }

  async chooseSaveFile(
    _owner: RuntimeWindow | undefined,
    { title, proposedPath }: { title: string; proposedPath: string },
  ) {
    return chooseSaveFile(title, proposedPath, this.#dialogSettings())
  }

  async openExternal(url: string): Promise<void> {
    if (this.#headless) console.log(`open-external ${url}`)
    else await openExternal(url, this.#browser!)
  }

  showInFolder(filePath: string): void {
    if (this.#headless) console.log(`show-in-folder ${filePath}`)
    else showInFolder(filePath).catch((error) => console.error(error))
  }

  #dialogSettings() {
    return { downloads: this.folders.downloads, canAsk: !this.#headless }
  }

  /** The browser takes the window's icon from its page. */
  async #answer(request: SchemeRequest): Promise<Response> {
    const icon = new URL(request.url).pathname === '/favicon.ico' && this.#window?.icon
    if (!icon) return this.#answerScheme(request)
    return new Response(await readFile(icon), { headers: { 'Content-Type': 'image/png' } })
  }

  #schemeAddresses(): PageAddresses {
    if (!this.#addresses) throw new Error('No scheme is registered')
    return this.#addresses
  }

  async #end(): Promise<void> {
    if (this.#isQuitting) return
    this.#isQuitting = true
    // A page that stays for its unsaved work ends the quit; it closes its window when it is done.
    this.#isQuitting = (await this.#window?.requestClose()) ?? true
    if (!this.#isQuitting) return
    await this.#window?.ended
    this.#server?.close()
    this.#lock?.close()
    this.#options.onEnded()
  }
}

/** For all hosts of the application's own scheme; pages of other sites can't make it travel. */
function secretCookie({ domain }: PageAddresses, value: string) {
  const limits = { domain: `.${domain}`, path: '/', httpOnly: true, sameSite: 'Strict' as const }
  return { name: SECRET_NAME, value, ...limits }
}

function hasDisplay(environment: NodeJS.ProcessEnv): boolean {
  return process.platform !== 'linux' || !!(environment.DISPLAY || environment.WAYLAND_DISPLAY)
}

function readVersion(applicationFolder: string): string {
  return JSON.parse(readFileSync(join(applicationFolder, '..', 'package.json'), 'utf8')).version
}
