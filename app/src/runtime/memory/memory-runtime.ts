/*
 * Plays the desktop platform inside the test process: calls from the host are recorded in public
 * arrays and fields, and a test plays the user, the pages and the operating system. What the host
 * registers through `bridge`, `handleScheme` and `on` is stored, and `call`, `send`, `request` and
 * `emit` later run it. Startup calls share the `steps` array, so their relative order can be
 * asserted. `whenReady` stays pending until the test calls `becomeReady`, and page calls carry the
 * id of the newest window.
 */
import type {
  BridgeCaller,
  BridgeHost,
  DesktopRuntime,
  MenuTemplate,
  PlatformUpdater,
  RuntimeEvents,
  RuntimeFolders,
  SchemeRequest,
  StringEncryption,
  WindowSettings,
} from '../desktop-runtime'
import { Listeners } from '../listeners'
import { MemoryCookies } from './memory-cookies'
import { MemoryWindow } from './memory-window'

type Handler = Parameters<BridgeHost['handle']>[1]
type SchemeHandler = (request: SchemeRequest) => Promise<Response>
type Listener = Parameters<BridgeHost['listen']>[1]

export interface MemoryRuntimeOptions {
  readonly folder: string
  readonly platform?: NodeJS.Platform
  readonly isPackaged?: boolean
  readonly launchArguments?: readonly string[]
  readonly isFirstInstance?: boolean
  readonly updater?: PlatformUpdater
}

/** An in-memory runtime for the host's tests. */
export class MemoryRuntime implements DesktopRuntime {
  readonly version = '1.2.3'
  readonly isPackaged: boolean
  readonly platform: NodeJS.Platform
  readonly drawsWindowButtons = true
  readonly folders: RuntimeFolders
  readonly launchArguments: readonly string[]
  readonly updater: PlatformUpdater | undefined

  /** The host's startup calls, in order. */
  readonly steps: string[] = []
  readonly windows: MemoryWindow[] = []
  readonly externalUrls: string[] = []
  readonly shownInFolder: string[] = []
  menus: readonly MenuTemplate[] = []
  /**
   * Once true it stays true, even if a later quit is canceled.
   */
  hasExited = false
  /** The result of the next dialogs; null cancels. */
  chosenPath: string | null = null
  dialogs: { title: string; defaultPath?: string }[] = []
  /**
   * Grants each permission until the host installs its own handler.
   */
  permissionHandler = (_permission: string): boolean => true
  encryptionIsAvailable = true

  readonly cookies = new MemoryCookies()
  readonly encryption: StringEncryption = {
    isAvailable: () => this.encryptionIsAvailable,
    // Reverses the UTF-8 bytes, so the result differs from most plain texts yet can be undone:
    // "abc" becomes the bytes of "cba".
    encrypt: (text) => Buffer.from(text).reverse(),
    // `reverse` works in place, so the bytes are copied first and the caller's buffer stays as it
    // was.
    decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
  }
  readonly bridge: BridgeHost = {
    // A channel holds one handler; registering it again replaces the earlier one.
    handle: (channel, handler) => void this.#handlers.set(channel, handler),
    listen: (channel, listener) => void this.#bridgeListeners.set(channel, listener),
    // Pushes are not filtered here; `MemoryWindow.push` records each one.
    allowPushesTo: () => {},
  }

  readonly #isFirstInstance: boolean
  readonly #listeners = new Listeners<RuntimeEvents>()
  readonly #handlers = new Map<string, Handler>()
  readonly #bridgeListeners = new Map<string, Listener>()
  #schemeHandler: SchemeHandler | undefined
  #isReady = false
  /**
   * Must be declared before `#ready`: the promise executor runs at once and assigns this field,
   * which would throw if the field did not exist yet.
   */
  #becomeReady = (): void => {}
  readonly #ready = new Promise<void>((resolve) => {
    this.#becomeReady = resolve
  })

  constructor(options: MemoryRuntimeOptions) {
    const { folder } = options
    this.folders = { userData: folder, pictures: async () => folder, downloads: async () => folder }
    this.platform = options.platform ?? 'linux'
    this.isPackaged = options.isPackaged ?? false
    this.launchArguments = options.launchArguments ?? []
    this.updater = options.updater
    this.#isFirstInstance = options.isFirstInstance ?? true
  }

  /** The newest window. */
  get window(): MemoryWindow {
    const window = this.windows.at(-1)
    if (!window) throw new Error('The host has not created a window.')
    return window
  }

  becomeReady(): void {
    // Set before the promise resolves, so code that awaited `whenReady` finds `isReady()` true. A
    // second call changes nothing.
    this.#isReady = true
    this.#becomeReady()
  }

  emit<Event extends keyof RuntimeEvents>(
    event: Event,
    ...details: Parameters<RuntimeEvents[Event]>
  ): void {
    this.#listeners.emit(event, ...details)
  }

  /** Simulates a page's call to the host. */
  async call(channel: string, args: unknown[] = [], url = 'orvanta://app/index'): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    // Inside an async method this rejects the returned promise, whereas `send` silently drops a
    // payload that has no listener.
    if (!handler) throw new Error(`No handler for channel ${channel}.`)
    return handler(this.#caller(url), ...args)
  }

  send(channel: string, payload: unknown, url = 'orvanta://app/index'): void {
    this.#bridgeListeners.get(channel)?.(this.#caller(url), payload)
  }

  /** Simulates a page's request to the application's scheme. */
  async request(url: string, headers: Record<string, string> = {}): Promise<Response> {
    if (!this.#schemeHandler) throw new Error('No scheme handler is installed.')
    // The controller is not kept, so this signal never aborts.
    const signal = new AbortController().signal
    return this.#schemeHandler({ url, method: 'GET', headers: new Headers(headers), signal })
  }

  registerScheme(scheme: string): void {
    this.steps.push(`register scheme ${scheme}`)
  }

  async requestSingleInstance(): Promise<boolean> {
    this.steps.push('request single instance')
    return this.#isFirstInstance
  }

  async registerExternalProtocolClient(scheme: string): Promise<void> {
    this.steps.push(`register protocol client ${scheme}`)
  }

  on<Event extends keyof RuntimeEvents>(event: Event, listener: RuntimeEvents[Event]): () => void {
    return this.#listeners.on(event, listener)
  }

  isReady(): boolean {
    return this.#isReady
  }

  whenReady(): Promise<void> {
    return this.#ready
  }

  quit(): void {
    let isCanceled = false
    // Listeners run synchronously, so a `cancel` counts only if it is called before `emit`
    // returns. A listener that throws is logged and does not stop the quit.
    this.emit('before-quit', {
      cancel: () => {
        isCanceled = true
      },
    })
    this.steps.push(isCanceled ? 'quit canceled' : 'quit')
    this.hasExited ||= !isCanceled
  }

  /**
   * Nothing to reset: each `quit` starts with a fresh flag and asks the listeners again.
   */
  cancelQuit(): void {}

  handleScheme(scheme: string, handler: SchemeHandler): void {
    this.steps.push(`handle scheme ${scheme}`)
    // One handler serves all schemes; the name goes only into `steps`, and `request` does not
    // compare it with the URL.
    this.#schemeHandler = handler
  }

  createWindow(settings: WindowSettings): MemoryWindow {
    this.steps.push('create window')
    // Ids start at 1. Closed windows stay in the array, so the next id is not one already used.
    const window = new MemoryWindow(this.windows.length + 1, settings)
    this.windows.push(window)
    return window
  }

  setPermissionRequestHandler(handler: (permission: string) => boolean): void {
    this.steps.push('set permission handler')
    this.permissionHandler = handler
  }

  setApplicationMenu(menus: readonly MenuTemplate[]): void {
    this.steps.push('set menu')
    this.menus = menus
  }

  async chooseFolder(_owner: unknown, options: { title: string }): Promise<string | null> {
    this.dialogs.push(options)
    return this.chosenPath
  }

  async chooseSaveFile(
    _owner: unknown,
    options: { title: string; defaultPath: string },
  ): Promise<string | null> {
    this.dialogs.push(options)
    return this.chosenPath
  }

  async openExternal(url: string): Promise<void> {
    this.externalUrls.push(url)
  }

  showInFolder(filePath: string): void {
    this.shownInFolder.push(filePath)
  }

  #caller(url: string): BridgeCaller {
    // Undefined until the first window exists; a closed window still counts as the newest.
    return { url, windowId: this.windows.at(-1)?.id }
  }
}
