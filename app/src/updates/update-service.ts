import type {
  DesktopUpdateState,
  UpdateCheckReason,
  UpdateRecoveryState,
  UpdateStartRequest,
} from '../../../contract/updates'
import type { JsonFileStore } from '../files/json-file-store'
import type { PlatformUpdater } from '../runtime/desktop-runtime'
import { feedHoldsVersion } from './feed-holds-version'
import { initialUpdateState, NOTHING_OFFERED } from './initial-update-state'
import { openInstallRecord } from './install-record'
import { safeResumePath } from './safe-resume-path'
import { secureOrigin, type TrustedSources } from './trusted-url'
import { createUpdateApi, type UpdatePolicy } from './update-api'
import { desktopUpdateTarget, type UpdateTarget } from './update-target'
import { verifyDownload } from './verify-download'

const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000
const FOCUS_CHECK_MAX_AGE_MS = 15 * 60 * 1000
/** A disabled service needs no address; this one can never answer. */
const PLACEHOLDER_ORIGIN = 'https://updates.invalid'

export interface UpdateServiceSettings {
  readonly version: string
  /** Whether this installation may update itself at all. */
  readonly enabled: boolean
  readonly platform: NodeJS.Platform
  readonly updater: PlatformUpdater | undefined
  readonly store: JsonFileStore
  readonly apiBaseUrl: string
  readonly allowedArtifactHosts: readonly string[]
  readonly fetch: typeof fetch
  onStateChange(state: DesktopUpdateState): void
  /** Gives what the page wants back after the restart. */
  prepareForInstall(resumePath: string): Promise<UpdateRecoveryState>
  /** Takes the steps of a quit that the installer must not cut short. */
  beforeInstall(): Promise<void>
}

export function createDesktopUpdateService(settings: UpdateServiceSettings) {
  const target = settings.enabled ? desktopUpdateTarget(settings.platform) : undefined
  const updater = target && settings.updater
  const sources: TrustedSources = {
    apiOrigin: updater ? secureOrigin(settings.apiBaseUrl) : PLACEHOLDER_ORIGIN,
    artifactHosts: settings.allowedArtifactHosts,
  }
  const record = openInstallRecord(settings.store, settings.version)
  const api = createUpdateApi({
    fetch: settings.fetch,
    sources,
    installationId: record.installationId,
    version: settings.version,
    target,
  })

  let state = initialUpdateState(settings.version, updater ? 'idle' : 'disabled')
  let policy: UpdatePolicy | undefined
  let starting = false
  let preparing = false
  let schedule: NodeJS.Timeout | undefined

  const getState = (): DesktopUpdateState => ({ ...state })
  const isUpdating = () => state.status === 'downloading' || state.status === 'installing'

  function publish(patch: Partial<DesktopUpdateState>): DesktopUpdateState {
    state = { ...state, ...patch }
    settings.onStateChange(getState())
    return getState()
  }

  function publishFailure(code: string, errorMessage: string, patch: Partial<DesktopUpdateState>) {
    publish({ status: 'error', errorMessage, ...patch })
    report('error', { error_code: code, error_summary: errorMessage.slice(0, 1000) })
  }

  /** The service only keeps count: the update goes on whether or not the report arrives. */
  function report(eventType: string, extras?: Record<string, string>) {
    const version = policy?.targetVersion ?? record.pendingVersion()
    api.reportEvent(eventType, version, extras).catch(() => {})
  }

  async function checkForPolicy(reason: UpdateCheckReason = 'manual'): Promise<DesktopUpdateState> {
    // Also asked when the answer arrives: a download that began meanwhile keeps its policy.
    const isShutOut = () => reason !== 'feed-changed' && isUpdating()
    if (!updater || isShutOut()) return getState()
    try {
      record.noteCheck()
      publish({ status: 'checking', errorMessage: '', checkReason: reason })
      const offer = await api.fetchPolicy()
      if (isShutOut()) return getState()
      policy = offer
      if (!offer) return publish({ status: 'up_to_date', ...NOTHING_OFFERED, errorMessage: '' })
      return publish({
        status: offer.required ? 'required' : 'available',
        required: offer.required,
        targetVersion: offer.targetVersion,
        releaseNotes: offer.releaseNotes,
        fileSize: offer.fileSize,
        downloadPercent: null,
        errorMessage: '',
      })
    } catch (error) {
      if (isShutOut()) return getState()
      policy = undefined
      const errorMessage = messageOf(error, '更新策略检查失败。')
      return publish({ status: 'error', ...NOTHING_OFFERED, errorMessage })
    }
  }

  async function startDownload(request: UpdateStartRequest): Promise<DesktopUpdateState> {
    if (!updater || !target) throw new Error('当前客户端不支持自动更新。')
    if (starting || isUpdating()) return getState()
    if (!policy) throw new Error('当前没有可下载的更新。')
    starting = true
    try {
      // Only the updater can read the feed of Windows, so the service is asked once more.
      if (target.platform === 'windows') await checkForPolicy('feed-changed')
      if (!policy) return getState()
      return await download(updater, target, policy, safeResumePath(request.resumePath))
    } finally {
      starting = false
    }
  }

  async function download(
    updater: PlatformUpdater,
    target: UpdateTarget,
    { required, feedUrl, targetVersion }: UpdatePolicy,
    resumePath: string,
  ): Promise<DesktopUpdateState> {
    publish({ status: 'downloading', required, downloadPercent: null, errorMessage: '' })
    try {
      if (target.platform === 'macos') {
        const isOffered = await feedHoldsVersion(settings.fetch, feedUrl, targetVersion, sources)
        if (!isOffered) return await checkForPolicy('feed-changed')
      }
      updater.setFeed(target.feed(feedUrl))
      report('download_started')
      // Staged first: a package that the updater still has counts as downloaded at once.
      record.stageResumePath(resumePath)
      await updater.checkForUpdates()
      return getState()
    } catch (error) {
      const message = messageOf(error, '更新下载启动失败。')
      publishFailure('DOWNLOAD_START_FAILED', message, { required })
      throw error
    }
  }

  async function install(updater: PlatformUpdater, target: UpdateTarget, details: unknown[]) {
    if (!policy || preparing) return
    preparing = true
    const { required, targetVersion, sha256 } = policy
    publish({ status: 'installing', required, downloadPercent: 100, errorMessage: '' })
    report('downloaded')
    try {
      if ((target.downloadedVersion(details) ?? targetVersion) !== targetVersion) {
        throw new Error('下载完成的更新版本与策略版本不一致。')
      }
      await verifyDownload(updater, details, sha256)
      const resumePath = record.beginInstall(targetVersion)
      record.keepRecovery(await settings.prepareForInstall(resumePath))
      report('install_started')
      await settings.beforeInstall()
      // Running image requests can hold the install back for minutes in which the user works on.
      // Without a second answer the first one stays.
      await settings
        .prepareForInstall(resumePath)
        .then(record.keepRecovery)
        .catch(() => {})
      updater.quitAndInstall()
    } catch (error) {
      const message = messageOf(error, '更新前保存恢复状态失败。')
      publishFailure('RECOVERY_SAVE_FAILED', message, { required, downloadPercent: 100 })
    } finally {
      preparing = false
    }
  }

  function noteNothingToDownload() {
    if (policy?.required) {
      const message = '强制更新包暂时不可用，请重试或退出客户端。'
      publishFailure('REQUIRED_UPDATE_NOT_AVAILABLE', message, {
        required: true,
        downloadPercent: null,
      })
      return
    }
    policy = undefined
    publish({
      status: 'up_to_date',
      required: false,
      targetVersion: null,
      downloadPercent: null,
      errorMessage: '',
    })
  }

  if (updater && target) {
    updater.on('download-progress', (progress) => {
      if (state.status === 'downloading') {
        publish({ downloadPercent: wholePercent(progress?.percent) })
      }
    })
    updater.on('update-not-available', noteNothingToDownload)
    updater.on('error', (error) => {
      if (!policy) return
      publishFailure('AUTO_UPDATER_ERROR', messageOf(error, '更新下载失败。'), {
        required: policy.required,
        downloadPercent: null,
      })
    })
    updater.on('update-downloaded', (...details) => void install(updater, target, details))
  }

  return {
    getState,
    checkForPolicy,
    startDownload,
    async checkIfStale(maximumAgeMs = FOCUS_CHECK_MAX_AGE_MS): Promise<DesktopUpdateState> {
      const age = Date.now() - record.lastCheckAt()
      return age < maximumAgeMs ? getState() : checkForPolicy('focus')
    },
    startScheduledChecks() {
      if (!updater || schedule) return
      void checkForPolicy('startup')
      schedule = setInterval(() => void checkForPolicy('interval'), CHECK_INTERVAL_MS)
    },
    stopScheduledChecks() {
      clearInterval(schedule)
      schedule = undefined
    },
    getInstallationId: () => record.installationId,
    consumeResumePath: record.consumeResumePath,
    consumeRecoveryState: record.consumeRecoveryState,
    /** False when this start does not follow an install. */
    reportSuccessfulRestart: (): Promise<boolean> =>
      record.settleSuccess((eventId) =>
        api.reportEvent('success', settings.version, { event_id: eventId }),
      ),
  }
}

function wholePercent(percent: unknown): number | null {
  if (typeof percent !== 'number' || !Number.isFinite(percent)) return null
  return Math.min(100, Math.max(0, Math.round(percent)))
}

function messageOf(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
