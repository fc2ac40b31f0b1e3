import { join } from 'node:path'
import type { PushChannels } from '../../../contract/channels'
import { runDetached } from '../run-detached'
import type { DesktopRuntime, RuntimeWindow } from '../runtime/desktop-runtime'
import { type HostSettings, hasDeveloperTools } from '../settings/host-settings'
import { configureWebContentsGuards, type NavigationRoads } from './guard-navigation'
import { windowChrome } from './window-chrome'

export interface MainWindowParts {
  readonly runtime: DesktopRuntime
  readonly settings: HostSettings
  /** Where a window begins that is to show the path. */
  firstAddress(path: string): Promise<string>
  returnToLocal: NavigationRoads['returnToLocal']
  onFocus(): void
}

export interface CreateWindowOptions {
  readonly startPath?: string
  /** Whoever asks for the window loads its first page. */
  readonly skipInitialLoad?: boolean
}

/** The application's one window; closed, it can be made anew. */
export class MainWindow {
  readonly #parts: MainWindowParts
  #newest: RuntimeWindow | undefined

  constructor(parts: MainWindowParts) {
    this.#parts = parts
  }

  get live(): RuntimeWindow | undefined {
    return this.#newest?.isDestroyed() ? undefined : this.#newest
  }

  create({ startPath = '/index', skipInitialLoad = false }: CreateWindowOptions = {}): void {
    const { runtime, settings, onFocus, returnToLocal } = this.#parts
    const window = runtime.createWindow(windowSettings(runtime.platform, settings))
    this.#newest = window
    configureWebContentsGuards(window, {
      settings,
      returnToLocal,
      openOutside: (url) => runDetached('Opening a page outside', () => runtime.openExternal(url)),
      loadUrl: (url) => this.#loadDetached(window, () => url),
    })
    window.on('focus', onFocus)
    if (hasDeveloperTools(settings)) this.onFirstLoad(() => window.openDeveloperTools?.())
    if (!skipInitialLoad) {
      this.#loadDetached(window, () => this.#parts.firstAddress(startPath))
    }
  }

  /** Acts once the newest window has shown its first page. */
  onFirstLoad(action: () => void): void {
    const window = this.live
    const stop = window?.on('load-finished', () => {
      stop?.()
      if (!window.isDestroyed()) action()
    })
  }

  push<Channel extends keyof PushChannels>(channel: Channel, payload: PushChannels[Channel]): void {
    this.live?.push(channel, payload)
  }

  async load(url: string): Promise<void> {
    await this.live?.loadUrl(url)
  }

  bringToFront(): void {
    const window = this.live
    if (window?.isMinimized()) window.restore()
    window?.show()
    window?.focus()
  }

  #loadDetached(window: RuntimeWindow, address: () => string | Promise<string>): void {
    runDetached('Loading a page', async () => {
      const url = await address()
      if (!window.isDestroyed()) await window.loadUrl(url)
    })
  }
}

function windowSettings(platform: NodeJS.Platform, { applicationFolder }: HostSettings) {
  const icon = platform === 'win32' || platform === 'darwin' ? 'icon-windows.png' : 'icon.png'
  return {
    title: 'OrvantaAI',
    width: 1440,
    height: 900,
    minWidth: 1024,
    minHeight: 700,
    backgroundColor: '#f8f7f3',
    icon: join(applicationFolder, 'assets', icon),
    bridgeScript: join(applicationFolder, 'dist', 'desktop-bridge.js'),
    ...windowChrome(platform),
  }
}
