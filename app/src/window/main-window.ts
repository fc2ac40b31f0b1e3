/*
 * Creates the application's window, tracks the URL it shows and passes pushes and page loads on to
 * it. Methods reach the window through live, so they do nothing once it is destroyed. Creation
 * connects the guards and event handlers before the first load starts, and page loads begun here
 * run detached from the caller.
 */
import { join } from 'node:path'
import type { PushChannels } from '../../../contract/channels'
import { runDetached } from '../run-detached'
import type { DesktopRuntime, RuntimeWindow } from '../runtime/desktop-runtime'
import { type HostSettings, hasDeveloperTools } from '../settings/host-settings'
import { configureWebContentsGuards, type NavigationHandlers } from './guard-navigation'
import { windowChrome } from './window-chrome'

export interface MainWindowDeps {
  readonly runtime: DesktopRuntime
  readonly settings: HostSettings
  /** The URL to load for the path: the page itself, or the login page if signed out. */
  urlForAuthState(path: string): Promise<string>
  returnToLocal: NavigationHandlers['returnToLocal']
  onFocus(): void
}

export interface CreateWindowOptions {
  readonly startPath?: string
  /** Set when the caller loads the first page itself. */
  readonly skipInitialLoad?: boolean
}

/** The application's single window, which can be recreated after it closes. */
export class MainWindow {
  readonly #deps: MainWindowDeps
  #current: RuntimeWindow | undefined
  #url: string | undefined

  constructor(deps: MainWindowDeps) {
    this.#deps = deps
  }

  get live(): RuntimeWindow | undefined {
    // A destroyed window stays in the field until the next creation, so reading the field directly
    // could return a dead object.
    return this.#current?.isDestroyed() ? undefined : this.#current
  }

  /** The URL of the page that the window shows, if it shows one. */
  get url(): string | undefined {
    // Checking live first hides the URL that is still stored after the window has closed.
    return this.live && this.#url
  }

  createMainWindow({
    startPath = '/index',
    skipInitialLoad = false,
  }: CreateWindowOptions = {}): void {
    const { runtime, settings, onFocus, returnToLocal } = this.#deps
    const window = runtime.createWindow(windowSettings(runtime.platform, settings))
    this.#current = window
    // Otherwise the new window would report the old one's URL until its first navigation.
    this.#url = undefined
    const setUrl = (url: string) => {
      this.#url = url
    }
    window.on('did-navigate', setUrl)
    // Route changes within a page do not fire did-navigate, so both events are needed to keep the
    // URL current.
    window.on('did-navigate-in-page', setUrl)
    // The guards must be attached before the load below, or the first navigation could pass
    // unchecked.
    configureWebContentsGuards(window, {
      settings,
      returnToLocal,
      safeOpenExternal: (url) =>
        runDetached('Opening an external URL', () => runtime.openExternal(url)),
      // Bound to this window, so a late load cannot end up in a successor.
      loadUrl: (url) => this.#loadDetached(window, () => url),
    })
    window.on('focus', onFocus)
    window.on('download-finished', (download) => this.push('desktop:download-finished', download))
    if (hasDeveloperTools(settings)) this.onFirstLoad(() => window.openDeveloperTools?.())
    if (!skipInitialLoad) {
      this.#loadDetached(window, () => this.#deps.urlForAuthState(startPath))
    }
  }

  /** Runs the action once the current window has loaded its first page. */
  onFirstLoad(action: () => void): void {
    const window = this.live
    const unsubscribe = window?.on('load-finished', () => {
      // Unsubscribing keeps the action from running again on later loads or reloads. If there is
      // no live window, nothing is registered and the action is dropped.
      unsubscribe?.()
      if (!window.isDestroyed()) action()
    })
  }

  push<Channel extends keyof PushChannels>(channel: Channel, payload: PushChannels[Channel]): void {
    this.live?.push(channel, payload)
  }

  async load(url: string): Promise<void> {
    // Resolves without loading anything if the window is gone.
    await this.live?.loadUrl(url)
  }

  bringToFront(): void {
    const window = this.live
    if (window?.isMinimized()) window.restore()
    window?.show()
    window?.focus()
  }

  #loadDetached(window: RuntimeWindow, resolveUrl: () => string | Promise<string>): void {
    runDetached('Loading a page', async () => {
      // Resolving the URL may take a while, and the window can close meanwhile, hence the check
      // after the await.
      const url = await resolveUrl()
      if (!window.isDestroyed()) await window.loadUrl(url)
    })
  }
}

function windowSettings(platform: NodeJS.Platform, { applicationFolder }: HostSettings) {
  // macOS shares the icon file with Windows; other platforms use icon.png.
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
