import { join } from 'node:path'
import type { DesktopUpdateState } from '../../../contract/updates'
import { createJsonFileStore } from '../files/json-file-store'
import type { Updates } from '../host-services'
import type { PlatformUpdater, RuntimeWindow } from '../runtime/desktop-runtime'
import { createRecoveryRequests } from './recovery-requests'
import { createDesktopUpdateService } from './update-service'

/** Trusted for update files when the build settings name no hosts. */
const DEFAULT_ARTIFACT_HOSTS = ['storage.orvanta.example']

export interface UpdatesDeps {
  readonly version: string
  readonly isPackaged: boolean
  readonly platform: NodeJS.Platform
  readonly userDataFolder: string
  readonly apiBaseUrl: string
  /** The build settings as they were read; which updater serves Windows is the runtime's choice. */
  readonly settings: {
    readonly autoUpdateEnabled?: unknown
    readonly updateArtifactHosts?: unknown
    readonly [other: string]: unknown
  }
  /** Without one, updates are off. */
  readonly updater?: PlatformUpdater | undefined
  /** The main window while it exists. */
  mainWindow(): Pick<RuntimeWindow, 'id' | 'push'> | undefined
  onStateChange(state: DesktopUpdateState): void
  /**
   * The steps of a quit, before the installer may end the process: stop the scheduled checks,
   * drain the local images, and mark the drain as finished so that the next quit passes.
   */
  beforeInstall(): Promise<void>
}

/** Fails when updates are on but the service's address is not https. */
export function createUpdates(deps: UpdatesDeps): Updates {
  const recoveryRequests = createRecoveryRequests(deps.mainWindow)
  const service = createDesktopUpdateService({
    version: deps.version,
    enabled: deps.settings.autoUpdateEnabled === true && deps.isPackaged,
    platform: deps.platform,
    updater: deps.updater,
    store: createJsonFileStore(join(deps.userDataFolder, 'desktop-update-state.json')),
    apiBaseUrl: deps.apiBaseUrl,
    allowedArtifactHosts: artifactHosts(deps.settings.updateArtifactHosts),
    fetch,
    onStateChange: deps.onStateChange,
    prepareForInstall: recoveryRequests.request,
    beforeInstall: deps.beforeInstall,
  })
  return { ...service, settlePreparation: recoveryRequests.settle }
}

function artifactHosts(setting: unknown): readonly string[] {
  if (!Array.isArray(setting)) return DEFAULT_ARTIFACT_HOSTS
  return setting.map((host) => String(host).trim().toLowerCase()).filter((host) => host !== '')
}
