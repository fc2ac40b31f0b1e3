import type { DownloadResult } from '../../../contract/downloads'

/** The platform that the host runs on. The rest of the host depends only on this interface. */
export interface DesktopRuntime {
  readonly version: string
  readonly isPackaged: boolean
  readonly platform: NodeJS.Platform
  /** Whether a window with `titleBar: 'hidden'` has its buttons drawn over the page. */
  readonly drawsWindowButtons: boolean
  readonly folders: RuntimeFolders
  /** The command-line arguments after the script path. */
  readonly launchArguments: readonly string[]

  /** Registers the scheme as a standard, secure origin. Must be called before `whenReady`. */
  registerScheme(scheme: string): void
  setAppUserModelId?(id: string): void
  /** Resolves false if another instance is running; it receives this one's arguments. */
  requestSingleInstance(): Promise<boolean>
  /** Registers the application with the operating system as the handler of the scheme's links. */
  registerExternalProtocolClient(scheme: string): Promise<void>

  on<Event extends keyof RuntimeEvents>(event: Event, listener: RuntimeEvents[Event]): () => void
  isReady(): boolean
  whenReady(): Promise<void>
  /** Emits "before-quit" first; a listener may cancel the quit. */
  quit(): void
  /** Must be called when a quit is abandoned, so that the next one may ask the user again. */
  cancelQuit(): void

  handleScheme(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): void
  createWindow(settings: WindowSettings): RuntimeWindow
  readonly bridge: BridgeHost
  readonly cookies: CookieStore
  setPermissionRequestHandler(handler: (permission: string) => boolean): void
  setApplicationMenu?(menus: readonly MenuTemplate[]): void

  /** Both dialogs resolve null if the user cancels. */
  chooseFolder(owner: RuntimeWindow | undefined, options: { title: string }): Promise<string | null>
  chooseSaveFile(
    owner: RuntimeWindow | undefined,
    options: { title: string; defaultPath: string },
  ): Promise<string | null>
  /** Resolves once the OS has accepted the URL; rejects with its error message. */
  openExternal(url: string): Promise<void>
  showInFolder(filePath: string): void

  readonly encryption: StringEncryption
  readonly updater?: PlatformUpdater
}

export interface RuntimeFolders {
  readonly userData: string
  /** `pictures` and `downloads` never reject. They are async because the Windows lookup is slow. */
  pictures(): Promise<string>
  downloads(): Promise<string>
}

export interface RuntimeEvents {
  'second-instance': (launchArguments: readonly string[]) => void
  /** A deep link delivered to the running application. */
  'open-link': (url: string) => void
  'all-windows-closed': () => void
  activate: () => void
  'before-quit': (event: { cancel(): void }) => void
}

export interface SchemeRequest {
  readonly url: string
  readonly method: string
  readonly headers: Headers
  /** Aborted when the page cancels the request. */
  readonly signal: AbortSignal
}

export interface WindowSettings {
  readonly title: string
  readonly width: number
  readonly height: number
  readonly minWidth: number
  readonly minHeight: number
  readonly backgroundColor: string
  readonly icon: string
  /** The path of a script that runs before every top-level page; `runtimePage` is its bridge. */
  readonly bridgeScript: string
  readonly titleBar: 'system' | 'hidden'
  readonly windowButtonPosition?: { x: number; y: number }
  readonly titleBarOverlay?: TitleBarOverlay
  readonly hideMenuBar?: boolean
}

export interface TitleBarOverlay {
  readonly color: string
  readonly symbolColor: string
  readonly height: number
}

export interface RuntimeWindow {
  /** Matches `BridgeCaller.windowId`. */
  readonly id: number
  loadUrl(url: string): Promise<void>
  show(): void
  restore(): void
  focus(): void
  isMinimized(): boolean
  isDestroyed(): boolean
  push(channel: string, payload: unknown): void
  on<Event extends keyof WindowEvents>(event: Event, listener: WindowEvents[Event]): () => void
  openDeveloperTools?(): void
  setWindowButtons?(visible: boolean, position: { x: number; y: number }): void
  setTitleBarOverlay?(overlay: TitleBarOverlay): void
}

export interface WindowEvents {
  focus: () => void
  closed: () => void
  'load-finished': () => void
  'download-finished': (download: DownloadResult) => void
  /** The main frame is about to navigate. Not emitted for `loadUrl`. */
  'will-navigate': (event: { readonly url: string; cancel(): void }) => void
  'did-navigate': (url: string) => void
  'did-navigate-in-page': (url: string) => void
  /** A page asked for a new window; none is opened. For a subframe this requires a user gesture. */
  'new-window': (request: { readonly url: string; readonly fromSubframe: boolean }) => void
}

export interface BridgeHost {
  handle(
    channel: string,
    handler: (caller: BridgeCaller, ...args: unknown[]) => unknown | Promise<unknown>,
  ): void
  listen(channel: string, listener: (caller: BridgeCaller, payload: unknown) => void): void
  /** Selects the pages that receive pushes. Until this is called, none does. */
  allowPushesTo(isTrusted: (page: BridgeCaller) => boolean): void
}

export interface BridgeCaller {
  /** The URL of the calling frame. */
  readonly url: string
  readonly windowId: number | undefined
}

/** The page's end of the bridge, given to the bridge script. */
export interface PageBridge {
  /** The page's URL in the host's form, which may differ from `location`. */
  readonly url: string
  environment(name: string): string | undefined
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, payload: unknown): void
  listen(channel: string, listener: (payload: never) => void): () => void
}

export interface CookieStore {
  get(url: string): Promise<{ name: string; value: string }[]>
  set(cookie: CookieEntry): Promise<void>
  /** Removes the cookie from the URL's host, whatever its path. */
  remove(url: string, name: string): Promise<void>
}

export interface CookieEntry {
  readonly url: string
  readonly name: string
  readonly value: string
  readonly path: string
  readonly secure: boolean
  readonly httpOnly: boolean
}

export interface MenuTemplate {
  readonly id?: string
  readonly label: string
  readonly items: readonly MenuItem[]
}

export type MenuItem =
  | { readonly type: 'separator' }
  | { readonly role: string }
  | { readonly label: string; readonly click: () => void }

/** String encryption with a key kept by the operating system. */
export interface StringEncryption {
  isAvailable(): boolean
  encrypt(text: string): Buffer
  decrypt(bytes: Buffer): string
}

export interface PlatformUpdater {
  /** Whether "update-downloaded" comes only after the package's signature has been checked. */
  readonly checksSignatures?: boolean
  setFeed(feed: { url: string; serverType?: 'json'; provider?: 'generic' }): void
  /** Checks for an update and downloads it if there is one. */
  checkForUpdates(): Promise<unknown> | unknown
  quitAndInstall(): void
  on(event: 'download-progress', listener: (progress: { percent: number }) => void): void
  on(event: 'update-not-available', listener: () => void): void
  on(event: 'error', listener: (error: Error) => void): void
  on(event: 'update-downloaded', listener: (...details: unknown[]) => void): void
}
