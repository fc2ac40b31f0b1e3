/*
 * Starts three desktop services and stores the results on the host's shared `services` object. The
 * starts run through `tryStart`, so a factory that throws leaves its field undefined instead of
 * stopping the launch. The image models have to be started before the local images, because
 * `localImages` reads `services.imageModels` and does nothing when it is undefined.
 */
import type { Host } from './create-host'
import { createImageModels } from './image-models/create-image-models'
import { createLocalImageService } from './local-images/local-image-service'
import type { QuitGuard } from './quit-guard'
import { apiBaseUrl } from './settings/base-urls'
import { packagedBuildEnvironment } from './settings/host-settings'
import { createUpdates } from './updates/create-updates'

export function startImageModels({ runtime, services }: Host): void {
  services.imageModels = tryStart('The image model service', () =>
    createImageModels({
      userDataFolder: runtime.folders.userData,
      encryption: runtime.encryption,
      // Looks the service up at call time, because `localImages` assigns it later; until then the
      // call does nothing.
      wakeQueue: () => services.localImageService?.wakeQueue(),
    }),
  )
}

export function localImages({ runtime, services, service, mainWindow }: Host): void {
  const models = services.imageModels
  if (!models) return
  services.localImageService = tryStart('The local image service', () =>
    createLocalImageService({
      userDataFolder: runtime.folders.userData,
      picturesFolder: runtime.folders.pictures(),
      service,
      models,
      onJobChanged: (job) => mainWindow.push('desktop:image-job-changed', job),
    }),
  )
}

export function initializeDesktopUpdates(host: Host, quitGuard: QuitGuard): void {
  const { runtime, settings, mainWindow, services } = host
  services.desktopUpdateService = tryStart('The update service', () =>
    createUpdates({
      version: runtime.version,
      isPackaged: runtime.isPackaged,
      platform: runtime.platform,
      userDataFolder: runtime.folders.userData,
      apiBaseUrl: apiBaseUrl(settings),
      settings: packagedBuildEnvironment(settings),
      updater: runtime.updater,
      // Reads `live` on every call, so the update code gets the current window rather than one
      // captured at startup.
      mainWindow: () => mainWindow.live,
      onStateChange: (state) => mainWindow.push('desktop:update-state', state),
      beforeInstall: quitGuard.prepareToQuit,
      onInstallFailed: quitGuard.cancelQuit,
    }),
  )
}

/** Logs a service's startup failure; the application runs without that service. */
function tryStart<Service>(name: string, start: () => Service): Service | undefined {
  try {
    // The catch below sees synchronous throws only: if `start` returned a promise, its rejection
    // would pass on to the caller.
    return start()
  } catch (error) {
    console.error(`${name} could not start and is disabled:`, error)
    return undefined
  }
}
