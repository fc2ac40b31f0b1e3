/*
 * Connects each invoke channel to the host component that does the work. The handlers receive
 * arguments that installHandlers has already parsed, so they mostly delegate to the session,
 * sign-in, window, update and image services. The optional services are looked up on the shared
 * services object at call time, because they may start after the handlers are created or not at
 * all. Where one is absent, some channels fail with an error and others skip the step or return a
 * fallback value.
 */
import { join } from 'node:path'
import type { Host } from '../create-host'
import { readLayerFontBytes } from '../layer-fonts/read-layer-font'
import { runDetached } from '../run-detached'
import {
  type SaveAsDeps,
  saveAllImages,
  saveLayerExportAs,
  saveLocalImageAs,
  saveRemoteVariantImageAs,
} from '../service/save-as'
import { proxyAssetUpload } from '../service/upload-asset'
import { trustedWebPathUrl } from '../session/login-urls'
import { apiBaseUrl, webBaseUrl } from '../settings/base-urls'
import { layerFontSettings } from '../settings/layer-font-settings'
import { localStartUrl, rendererMode } from '../settings/local-pages'
import { initialUpdateState } from '../updates/initial-update-state'
import {
  setMacTrafficLightVisibility,
  setWindowsPreviewOverlayActive,
} from '../window/window-chrome'
import type { ChannelHandlers } from './install-handlers'

export function createChannelHandlers(host: Host): ChannelHandlers {
  const { runtime, settings, session, signIn, service, mainWindow, services } = host
  // These are functions, not constants, because a service read here once would stay undefined even
  // after it had started. The error for an absent service is thrown inside the handler, so only
  // that call fails.
  const models = () => requireService(services.imageModels)
  const images = () => requireService(services.localImageService)
  // The four save handlers at the end share these dialogs and file sources.
  const saveAs: SaveAsDeps = {
    files: host.files,
    // mainWindow.live is read when the dialog opens, so the dialog gets the window of that moment
    // rather than the one at creation.
    chooseFolder: (title) => runtime.chooseFolder(mainWindow.live, { title }),
    chooseSaveFile: async (title, name) => {
      // The suggested name is placed in the downloads folder, so 'a.png' is offered as 'a.png'
      // inside that folder and the user can still choose another place.
      const defaultPath = join(await runtime.folders.downloads(), name)
      return runtime.chooseSaveFile(mainWindow.live, { title, defaultPath })
    },
  }
  return {
    'desktop:get-environment': () => ({
      appVersion: runtime.version,
      apiBaseUrl: apiBaseUrl(settings),
      webBaseUrl: webBaseUrl(settings),
      isPackaged: runtime.isPackaged,
      platform: runtime.platform,
      drawsWindowButtons: runtime.drawsWindowButtons,
      rendererMode: rendererMode(settings),
      startUrl: localStartUrl(settings),
    }),

    'desktop:open-remote-login': async (redirectPath) => {
      await signIn.openRemoteLogin(redirectPath)
      return { ok: true }
    },
    'desktop:open-web-path': async (path) => {
      // A path that yields no URL opens nothing, and the page learns this from ok being false
      // rather than from an error.
      const url = trustedWebPathUrl(settings, path)
      if (url) await runtime.openExternal(url)
      return { ok: url !== undefined }
    },
    'desktop:logout': async () => {
      // The image service is told first, so it has been logged out even if clearing the cookies
      // fails. Without the service, only the cookies are cleared.
      services.localImageService?.logout()
      await session.clearDesktopAuthCookies()
      return { ok: true }
    },

    'desktop:set-window-button-visibility': (visible) => {
      setMacTrafficLightVisibility(runtime.platform, mainWindow.live, visible)
      return { ok: true }
    },
    'desktop:set-preview-overlay-active': (active) => {
      setWindowsPreviewOverlayActive(runtime.platform, mainWindow.live, active)
      return { ok: true }
    },

    'desktop:get-update-state': () =>
      services.desktopUpdateService?.getState() ?? initialUpdateState(runtime.version, 'disabled'),
    'desktop:check-for-updates': () => services.desktopUpdateService?.checkForPolicy('manual'),
    'desktop:start-update': (request) => services.desktopUpdateService?.startDownload(request),
    'desktop:quit-for-update': () => {
      // The quit is deferred so that the response reaches the page first.
      setImmediate(() => runtime.quit())
      return { ok: true }
    },
    'desktop:consume-update-recovery': () =>
      services.desktopUpdateService?.consumeRecoveryState() ?? null,

    'desktop:api-request': async (request) => {
      // The follow-up steps depend on this call completing: if it throws, the image service is
      // neither logged out nor refreshed. The paths are compared exactly, so '/api/me?x=1' would
      // not trigger a refresh.
      const response = await service.request(request)
      if (request.path === '/api/auth/logout') services.localImageService?.logout()
      if (request.path === '/api/me' || request.path === '/api/auth/login') {
        // These two requests can reveal a different signed-in user. The refresh runs detached so
        // that the page gets its response without waiting for it.
        runDetached('Refreshing the image queue identity', () =>
          services.localImageService?.refresh(),
        )
      }
      return response
    },
    'desktop:upload-asset': (request) => proxyAssetUpload(session, apiBaseUrl(settings), request),
    'desktop:image-to-data-url': (url) => service.imageToDataUrl(url),
    'desktop:read-layer-font': (request) =>
      readLayerFontBytes(request, layerFontSettings(settings)),

    'desktop:list-image-model-profiles': () => models().listProfiles(),
    'desktop:save-image-model-profile': (input) => models().saveProfile(input),
    'desktop:delete-image-model-profile': (id) => models().deleteProfile(id),
    'desktop:set-default-image-model-profile': (id) => models().setDefaultProfile(id),
    'desktop:test-image-model-profile': (input) => models().testImageModelProfile(input),
    'desktop:list-image-model-ids': (input) => models().listImageModelIds(input),

    'desktop:image-jobs': (verb, input) => images().action(verb, input),
    'desktop:generate-local-images': (request) => images().generate(request),
    'desktop:revise-local-image': (request) => images().generate(request, 'revision'),
    'desktop:list-local-generations': (projectId) => images().listLocalGenerations(projectId),
    'desktop:reveal-local-image': (generationId) => {
      // Uses the optional service directly instead of images(), so an absent service gives false,
      // like an unknown image, and not an error.
      const image = services.localImageService?.imageFile(generationId)
      if (image) runtime.showInFolder(image.filePath)
      return image !== undefined
    },

    'desktop:save-layer-export-as': (id, fileName) => saveLayerExportAs(saveAs, id, fileName),
    'desktop:save-local-image-as': (id) => saveLocalImageAs(saveAs, id),
    'desktop:save-all-images': (items) => saveAllImages(saveAs, items),
    'desktop:save-remote-image-as': (id) => saveRemoteVariantImageAs(saveAs, id),
  }
}

/**
 * Narrows an optional service to a present one, so that callers can use its methods without checks
 * of their own.
 */
function requireService<Service>(service: Service | undefined): Service {
  if (!service) throw new Error('本机图片功能未能启动，请重新启动应用。')
  return service
}
