import type { Host } from './create-host'
import { createImageModels } from './image-models/create-image-models'
import { createLocalImages } from './local-images/create-local-images'
import { apiBaseUrl } from './settings/base-urls'
import { packagedBuildEnvironment } from './settings/host-settings'
import { createUpdates } from './updates/create-updates'

export function startImageModels({ runtime, running }: Host): void {
  running.imageModels = startOrLeaveOff('The image models', () =>
    createImageModels({
      userDataFolder: runtime.folders.userData,
      encryption: runtime.encryption,
      wakeQueue: () => running.localImages?.wakeQueue(),
    }),
  )
}

export function startLocalImages({ runtime, running, service, mainWindow }: Host): void {
  const models = running.imageModels
  if (!models) return
  running.localImages = startOrLeaveOff('The local images', () =>
    createLocalImages({
      userDataFolder: runtime.folders.userData,
      picturesFolder: runtime.folders.pictures,
      service,
      models,
      onJobChanged: (job) => mainWindow.push('desktop:image-job-changed', job),
    }),
  )
}

export function startUpdates(host: Host, beforeInstall: () => Promise<void>): void {
  const { runtime, settings, mainWindow, running } = host
  running.updates = startOrLeaveOff('The updates', () =>
    createUpdates({
      version: runtime.version,
      isPackaged: runtime.isPackaged,
      platform: runtime.platform,
      userDataFolder: runtime.folders.userData,
      apiBaseUrl: apiBaseUrl(settings),
      settings: packagedBuildEnvironment(settings),
      updater: runtime.updater,
      mainWindow: () => mainWindow.live,
      onStateChange: (state) => mainWindow.push('desktop:update-state', state),
      beforeInstall,
    }),
  )
}

/** A service that cannot start is off, and the rest of the application goes on without it. */
function startOrLeaveOff<Service>(name: string, start: () => Service): Service | undefined {
  try {
    return start()
  } catch (error) {
    console.error(`${name} could not start and are off:`, error)
    return undefined
  }
}
