import { join } from 'node:path'
import type { ImageModels, LocalImages, RemoteService, Updates } from './host-services'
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

/** The services that may be off: one that could not start is missing here. */
export interface RunningServices {
  imageModels?: ImageModels | undefined
  localImages?: LocalImages | undefined
  updates?: Updates | undefined
}

/** What the host consists of, made but not started. */
export interface Host {
  readonly runtime: DesktopRuntime
  readonly settings: HostSettings
  readonly session: RemoteSession
  readonly signIn: SignIn
  readonly service: RemoteService
  readonly files: FileSources
  readonly mainWindow: MainWindow
  readonly running: RunningServices
}

export function createHost(runtime: DesktopRuntime, settings: HostSettings): Host {
  const running: RunningServices = {}
  const cookieFile = openCookieFile(
    join(runtime.folders.userData, 'remote-api-cookies.json'),
    runtime.encryption,
  )
  const session = createRemoteSession({
    settings,
    jar: new CookieJar(cookieFile),
    cookieStore: runtime.cookies,
  })
  const signIn = createSignIn({
    settings,
    session,
    openExternal: (url) => runtime.openExternal(url),
    loadPage: (url) => mainWindow.load(url),
    bringToFront: () => mainWindow.bringToFront(),
  })
  const mainWindow: MainWindow = new MainWindow({
    runtime,
    settings,
    firstAddress: signIn.addressForAuthState,
    returnToLocal: () =>
      runDetached('Returning to the local pages', signIn.returnToLocalAfterRemoteLogin),
    onFocus: () => runDetached('The check for updates', () => running.updates?.checkIfStale()),
  })
  const files: FileSources = {
    settings,
    remoteCookieHeader: session.remoteCookieHeader,
    savedImage: (generationId) => running.localImages?.imageFile(generationId),
  }
  const service: RemoteService = {
    apiBaseUrl: () => apiBaseUrl(settings),
    request: (request) => proxyApiRequest(session, apiBaseUrl(settings), request),
    imageToDataUrl: (url) => imageToDataUrl(files, url),
  }
  return { runtime, settings, session, signIn, service, files, mainWindow, running }
}
