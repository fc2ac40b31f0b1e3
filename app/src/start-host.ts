import type { UpdatePreparationReply } from '../../contract/updates'
import { createChannelHandlers } from './bridge/channel-handlers'
import { installHandlers } from './bridge/install-handlers'
import { isTrustedSender } from './bridge/trusted-sender'
import { createHost, type Host } from './create-host'
import { holdQuitForImages, type QuitHold } from './quit'
import { runDetached } from './run-detached'
import type { DesktopRuntime } from './runtime/desktop-runtime'
import { answerAppRequest } from './scheme/app-protocol'
import { createDeepLinks } from './session/deep-links'
import { type Environment, hasDeveloperTools, isDevelopmentMode } from './settings/host-settings'
import { localStartUrl } from './settings/local-pages'
import { startImageModels, startLocalImages, startUpdates } from './start-services'
import { applicationMenuTemplate } from './window/application-menu'
import type { CreateWindowOptions } from './window/main-window'

const APP_USER_MODEL_ID = 'example.orvanta.desktop'

export interface HostStart {
  readonly runtime: DesktopRuntime
  readonly environment: Environment
  /** Holds the built pages and bridge script, the assets and the settings of the build. */
  readonly applicationFolder: string
}

/** Starts the application; an instance that finds another one running hands over and ends. */
export async function startHost(start: HostStart): Promise<void> {
  const { runtime, environment, applicationFolder } = start
  runtime.registerScheme('orvanta')
  runtime.setAppUserModelId?.(APP_USER_MODEL_ID)
  if (!(await runtime.requestSingleInstance())) {
    runtime.quit()
    return
  }
  runDetached('Registering for links', () => runtime.registerLinkHandler('orvanta'))

  const links = createDeepLinks()
  runtime.on('second-instance', (launchArguments) => links.handleProtocolUrls(launchArguments))
  runtime.on('open-link', (url) => links.handleProtocolUrls([url]))

  await runtime.whenReady()
  const host = createHost(runtime, {
    environment,
    applicationFolder,
    isPackaged: runtime.isPackaged,
  })
  const quitHold = holdQuitForImages(host)
  await openApplication(host, quitHold)

  // The window may be closed while its last images are still being made.
  const reopenWindow = (options?: CreateWindowOptions) => {
    if (host.mainWindow.live) return
    quitHold.callOff()
    host.mainWindow.create(options)
  }
  links.start(runtime.launchArguments, (url) => {
    reopenWindow({ skipInitialLoad: true })
    runDetached('Signing in by a link', () => host.signIn.handleDesktopAuthCallback(url))
  })
  runtime.on('second-instance', () => {
    reopenWindow()
    host.mainWindow.bringToFront()
  })
  runtime.on('activate', () => reopenWindow())
}

async function openApplication(host: Host, { finishWork }: QuitHold): Promise<void> {
  const { runtime, session, mainWindow, running } = host
  runtime.on('all-windows-closed', () => {
    if (runtime.platform !== 'darwin') runtime.quit()
  })
  connectPages(host)
  startImageModels(host)
  await session.restorePersistedSessionCookies()
  startUpdates(host, finishWork)
  runtime.handleScheme('orvanta', (request) => answerAppRequest(host.files, request))
  runtime.answerPermissionRequests(() => false)
  setApplicationMenu(host)
  mainWindow.create({ startPath: running.updates?.consumeResumePath() })
  startLocalImages(host)
  running.updates?.startScheduledChecks()
  mainWindow.onFirstLoad(() =>
    runDetached('The report of the update', () => running.updates?.reportSuccessfulRestart()),
  )
}

function connectPages(host: Host): void {
  const { runtime, settings, running } = host
  installHandlers(runtime.bridge, settings, createChannelHandlers(host))
  runtime.bridge.listen('desktop:update-install-prepared', (caller, reply) => {
    if (!isTrustedSender(settings, caller)) return
    running.updates?.settlePreparation(caller.windowId, reply as UpdatePreparationReply)
  })
}

function setApplicationMenu({ runtime, settings, mainWindow }: Host): void {
  const menus = applicationMenuTemplate({
    platform: runtime.platform,
    hasDeveloperTools: hasDeveloperTools(settings) || isDevelopmentMode(settings),
    openPage: (path) =>
      runDetached('Opening a page', () => mainWindow.load(localStartUrl(settings, path))),
  })
  runtime.setApplicationMenu?.(menus)
}
