import { join } from 'node:path'
import type { DesktopUpdateState } from '../../../contract/updates'
import { createJsonFileStore } from '../files/json-file-store'
import type { DesktopUpdateService } from '../host-services'
import type { PlatformUpdater, RuntimeWindow } from '../runtime/desktop-runtime'
import type { BuildEnvironment } from '../settings/host-settings'
import { createRecoveryRequests } from './recovery-requests'
import { createDesktopUpdateService } from './update-service'

/** The hosts trusted for update files when the build settings name none. */
const DEFAULT_ARTIFACT_HOSTS = ['storage.orvanta.example']

export interface UpdatesDeps {
  readonly version: string
  readonly isPackaged: boolean
  readonly platform: NodeJS.Platform
  readonly userDataFolder: string
  readonly apiBaseUrl: string
  readonly settings: Pick<BuildEnvironment, 'autoUpdateEnabled' | 'updateArtifactHosts'>
  /** Without an updater, updates are off. */
  readonly updater?: PlatformUpdater | undefined
  /** The main window while it exists. */
  mainWindow(): Pick<RuntimeWindow, 'id' | 'push'> | undefined
  onStateChange(state: DesktopUpdateState): void
  /** Runs the quit steps before the installer exits the process. */
  beforeInstall(): Promise<void>
  /** Undoes `beforeInstall`. */
  onInstallFailed(): void
}

/** Throws if updates are enabled and the API URL is not HTTPS. */
export function createUpdates(deps: UpdatesDeps): DesktopUpdateService {
  const recoveryRequests = createRecoveryRequests(deps.mainWindow)
  const service = createDesktopUpdateService({
    version: deps.version,
    enabled: deps.settings.autoUpdateEnabled && deps.isPackaged,
    platform: deps.platform,
    updater: deps.updater,
    store: createJsonFileStore(join(deps.userDataFolder, 'desktop-update-state.json')),
    apiBaseUrl: deps.apiBaseUrl,
    allowedArtifactHosts: updateArtifactHosts(deps.settings.updateArtifactHosts),
    fetch,
    onStateChange: deps.onStateChange,
    prepareForInstall: recoveryRequests.requestUpdateRecoveryState,
    beforeInstall: deps.beforeInstall,
    onInstallFailed: deps.onInstallFailed,
  })
  // biome-ignore lint/nursery/noMisusedPromises: false positive, `service` is not a promise
  return { ...service, settlePreparation: recoveryRequests.settle }
}

function updateArtifactHosts(hosts = DEFAULT_ARTIFACT_HOSTS): readonly string[] {
  return hosts.map((host) => host.trim().toLowerCase()).filter((host) => host !== '')
}
