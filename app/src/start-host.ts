/*
 * Brings the application up and connects its window to links, quitting and updates. Startup first
 * settles whether this is the first instance, then waits for the runtime, builds the host and
 * opens the window. Link listeners are attached before that wait, so early links are queued and
 * handed on once the window exists. One quit guard is shared by the bridge, the updates and the
 * reopening of the window.
 */
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net'
import { createChannelHandlers } from './bridge/channel-handlers'
import { installHandlers } from './bridge/install-handlers'
import { isTrustedSender } from './bridge/trusted-sender'
import { createHost, type Host } from './create-host'
import { installQuitGuard, type QuitGuard } from './quit-guard'
import { runDetached } from './run-detached'
import type { DesktopRuntime } from './runtime/desktop-runtime'
import { registerAppProtocol } from './scheme/app-protocol'
import { createDeepLinks, protocolUrlsFromArgv } from './session/deep-links'
import { type Environment, hasDeveloperTools, isDevelopmentMode } from './settings/host-settings'
import { localStartUrl } from './settings/local-pages'
import { initializeDesktopUpdates, localImages, startImageModels } from './start-services'
import { applicationMenuTemplate } from './window/application-menu'
import type { CreateWindowOptions } from './window/main-window'

const APP_USER_MODEL_ID = 'example.orvanta.desktop'
const CONNECT_ATTEMPT_MS = 1_000

export interface StartHostOptions {
  readonly runtime: DesktopRuntime
  readonly environment: Environment
  /** Contains the built pages and bridge script, the assets and the build settings. */
  readonly applicationFolder: string
  /** Called before anything else starts, unless the arguments go to a running instance. */
  onFirstInstance?(): void
}

/** Starts the application, or forwards the arguments to a running instance and quits. */
export async function startHost(options: StartHostOptions): Promise<void> {
  const { runtime, environment, applicationFolder } = options
  // By default Node.js gives up on an IP address after 250 ms if the host name has another. A distant
  // service with IPv4 and IPv6 addresses could then never be reached from a network without IPv6.
  setDefaultAutoSelectFamilyAttemptTimeout(CONNECT_ATTEMPT_MS)
  runtime.registerScheme('orvanta')
  runtime.setAppUserModelId?.(APP_USER_MODEL_ID)
  if (!(await runtime.requestSingleInstance())) {
    // No quit guard is installed yet, so nothing defers this quit.
    runtime.quit()
    return
  }
  options.onFirstInstance?.()
  // Not awaited, so startup does not depend on how long the registration takes.
  runDetached('Registering the protocol client', () =>
    runtime.registerExternalProtocolClient('orvanta'),
  )

  const links = createDeepLinks()
  runtime.on('second-instance', (launchArguments) =>
    links.handleProtocolUrls(protocolUrlsFromArgv(launchArguments)),
  )
  runtime.on('open-link', (url) => links.handleProtocolUrls([url]))

  await runtime.whenReady()
  const host = createHost(runtime, {
    environment,
    applicationFolder,
    isPackaged: runtime.isPackaged,
  })
  const quitGuard = installQuitGuard(host)
  await openApplication(host, quitGuard)

  // The host can outlive its window while image requests finish.
  const reopenWindow = (options?: CreateWindowOptions) => {
    // With a window open, a pending quit stays in effect and `options` are ignored.
    if (host.mainWindow.live) return
    // Without this, the quit that is still draining would end the application under its new
    // window.
    quitGuard.cancelQuit()
    host.mainWindow.createMainWindow(options)
  }
  links.drainPendingProtocolUrls(protocolUrlsFromArgv(runtime.launchArguments), (url) => {
    // The callback loads a page itself, which an initial load would compete with.
    reopenWindow({ skipInitialLoad: true })
    runDetached('Handling the sign-in link', () => host.signIn.handleDesktopAuthCallback(url))
  })
  // Adds to the listener above, which passes on the links. Attached this late, it cannot create a
  // window before startup has done so.
  runtime.on('second-instance', () => {
    reopenWindow()
    host.mainWindow.bringToFront()
  })
  runtime.on('activate', () => reopenWindow())
}

async function openApplication(host: Host, quitGuard: QuitGuard): Promise<void> {
  const { runtime, session, mainWindow, services } = host
  runtime.on('all-windows-closed', () => {
    // On macOS an application usually keeps running without windows; "activate" then reopens one.
    if (runtime.platform !== 'darwin') runtime.quit()
  })
  // Precedes the window, so that its page finds the handlers in place.
  installBridge(host, quitGuard)
  startImageModels(host)
  // Awaited before the window is created, so that stored cookies are back when the session is
  // first checked.
  await session.restorePersistedSessionCookies()
  initializeDesktopUpdates(host, quitGuard)
  // The built pages are loaded through this scheme, so it needs its handler before the window
  // opens.
  registerAppProtocol(runtime, host.files)
  runtime.setPermissionRequestHandler(() => false)
  createApplicationMenu(host)
  // Needs the update service from above; without one there is no path to resume.
  mainWindow.createMainWindow({ startPath: services.desktopUpdateService?.consumeResumePath() })
  localImages(host)
  services.desktopUpdateService?.startScheduledChecks()
  mainWindow.onFirstLoad(() =>
    runDetached('Reporting the update', () =>
      services.desktopUpdateService?.reportSuccessfulRestart(),
    ),
  )
}

function installBridge(host: Host, quitGuard: QuitGuard): void {
  const { runtime, settings, services } = host
  installHandlers(runtime.bridge, settings, createChannelHandlers(host))
  runtime.bridge.allowPushesTo((caller) => isTrustedSender(settings, caller))
  // The window id tells the service which window has answered.
  runtime.bridge.listen('desktop:update-install-prepared', (caller, response) => {
    // Messages from other senders are dropped without a reply.
    if (!isTrustedSender(settings, caller)) return
    services.desktopUpdateService?.settlePreparation(caller.windowId, response)
  })
  runtime.bridge.listen('desktop:close-canceled', (caller) => {
    if (isTrustedSender(settings, caller)) quitGuard.handleCloseCanceled()
  })
}

function createApplicationMenu({ runtime, settings, mainWindow }: Host): void {
  const menus = applicationMenuTemplate({
    platform: runtime.platform,
    hasDeveloperTools: hasDeveloperTools(settings) || isDevelopmentMode(settings),
    openPage: (path) =>
      runDetached('Opening a page', () => mainWindow.load(localStartUrl(settings, path))),
  })
  runtime.setApplicationMenu?.(menus)
}
