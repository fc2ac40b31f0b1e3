/*
 * Constructs the host's components and wires them together without starting the optional services.
 * The session comes first, sign-in builds on it, and the main window takes functions from sign-in.
 * Sign-in also needs the window, so that cycle is closed with callbacks that run later. All parts
 * share one services object, which starts empty and is read at each use.
 */
import { join } from 'node:path'
import type {
  DesktopUpdateService,
  ImageModels,
  LocalImageService,
  RemoteService,
} from './host-services'
import { runDetached } from './run-detached'
import type { DesktopRuntime } from './runtime/desktop-runtime'
import { proxyApiRequest } from './service/api-request'
import { imageToDataUrl } from './service/image-data-url'
import type { FileSources } from './service/protected-file'
import { openCookieFile } from './session/cookie-file'
import { CookieJar } from './session/cookie-jar'
import { createRemoteSession, type RemoteSession } from './session/remote-session'
import { createSignIn, type SignIn } from './session/sign-in'
import { apiBaseUrl } from './settings/base-urls'
import type { HostSettings } from './settings/host-settings'
import { MainWindow } from './window/main-window'

/** Services that are absent until started, and stay absent if they fail to start. */
export interface OptionalServices {
  imageModels?: ImageModels | undefined
  localImageService?: LocalImageService | undefined
  desktopUpdateService?: DesktopUpdateService | undefined
}

/** The host's components, constructed but not yet started. */
export interface Host {
  readonly runtime: DesktopRuntime
  readonly settings: HostSettings
  readonly session: RemoteSession
  readonly signIn: SignIn
  readonly service: RemoteService
  readonly files: FileSources
  readonly mainWindow: MainWindow
  readonly services: OptionalServices
}

export function createHost(runtime: DesktopRuntime, settings: HostSettings): Host {
  // Must stay the same object: the closures below and the returned host hold this reference, so a
  // service assigned to it later becomes visible to all of them.
  const services: OptionalServices = {}
  const cookieFile = openCookieFile(
    join(runtime.folders.userData, 'remote-api-cookies.json'),
    runtime.encryption,
  )
  const session = createRemoteSession({
    settings,
    jar: new CookieJar(cookieFile),
    cookieStore: runtime.cookies,
  })
  // The callbacks name mainWindow before it is initialized. This works as long as createSignIn
  // only stores them, since calling one during construction would throw a ReferenceError.
  const signIn = createSignIn({
    settings,
    session,
    openExternal: (url) => runtime.openExternal(url),
    loadPage: (url) => mainWindow.load(url),
    bringToFront: () => mainWindow.bringToFront(),
    shownUrl: () => mainWindow.url,
  })
  const mainWindow: MainWindow = new MainWindow({
    runtime,
    settings,
    urlForAuthState: signIn.urlForAuthState,
    returnToLocal: () =>
      runDetached('Returning to the local pages', signIn.returnToLocalAfterRemoteLogin),
    // Until the update service has started, gaining focus checks nothing.
    onFocus: () =>
      runDetached('Checking for updates', () => services.desktopUpdateService?.checkIfStale()),
  })
  const files: FileSources = {
    settings,
    remoteCookieHeader: session.remoteCookieHeader,
    // Gives undefined both for an absent image service and for an image that it does not find.
    savedImage: (generationId) => services.localImageService?.imageFile(generationId),
  }
  const service: RemoteService = {
    // Computed from the settings at each call instead of being stored once.
    apiBaseUrl: () => apiBaseUrl(settings),
    request: (request) => proxyApiRequest(session, apiBaseUrl(settings), request),
    imageToDataUrl: (url) => imageToDataUrl(files, url),
  }
  return { runtime, settings, session, signIn, service, files, mainWindow, services }
}
