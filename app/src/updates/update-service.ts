/*
 * Takes an update from the check to the restart. `checkForPolicy` stores the service's offer in
 * `policy`, `startDownload` points the platform updater at the offered feed, and the updater's
 * `update-downloaded` event leads to `install`, which saves the page state, runs the quit steps
 * and quits into the installer. These steps share `state`, `policy` and a few flags, and `publish`
 * is the one place that changes `state` and announces it. After the restart, the install record
 * hands back the resume path and recovery state. Without a target or an updater the state stays
 * 'disabled'.
 */
import type {
  DesktopUpdateState,
  UpdateCheckReason,
  UpdateStartRequest,
} from '../../../contract/updates'
import type { JsonFileStore } from '../files/json-file-store'
import type { PlatformUpdater } from '../runtime/desktop-runtime'
import { userErrorMessage } from '../user-error-message'
import { initialUpdateState, NO_UPDATE } from './initial-update-state'
import { openInstallRecord } from './install-record'
import { safeResumePath } from './safe-resume-path'
import { secureOrigin, type TrustedSources } from './trusted-url'
import { createUpdateApi, type UpdatePolicy } from './update-api'
import { desktopUpdateTarget, type UpdateTarget } from './update-target'
import { validateFeed } from './validate-feed'
import { verifyDownload } from './verify-download'

const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000
const FOCUS_CHECK_MAX_AGE_MS = 15 * 60 * 1000
/** A reserved origin for the disabled service, which sends no requests. */
const PLACEHOLDER_ORIGIN = 'https://updates.invalid'

export interface UpdateServiceDeps {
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
  /** Resolves with the page state to restore after the restart. */
  prepareForInstall(resumePath: string): Promise<unknown>
  /** Runs the quit steps, which the installer would otherwise cut short. */
  beforeInstall(): Promise<void>
  /** Undoes `beforeInstall`. */
  onInstallFailed(): void
}

export function createDesktopUpdateService(deps: UpdateServiceDeps) {
  const target = deps.enabled ? desktopUpdateTarget(deps.platform) : undefined
  const updater = target && deps.updater
  // The API address has to be HTTPS only when there is an updater, so a disabled service can be
  // created with any address.
  const sources: TrustedSources = {
    apiOrigin: updater ? secureOrigin(deps.apiBaseUrl) : PLACEHOLDER_ORIGIN,
    artifactHosts: deps.allowedArtifactHosts,
  }
  const record = openInstallRecord(deps.store, deps.version)
  const api = createUpdateApi({
    fetch: deps.fetch,
    sources,
    installationId: record.installationId,
    version: deps.version,
    target,
  })

  let state = initialUpdateState(deps.version, updater ? 'idle' : 'disabled')
  let policy: UpdatePolicy | undefined
  // Covers the policy refresh in `startDownload`, when the status is not yet 'downloading';
  // without it a second request could start another download.
  let starting = false
  // Keeps a repeated `update-downloaded` event from starting a second `install` while the first is
  // awaiting a step.
  let preparing = false
  // Set once the quit steps have finished, so that a later failure knows they must be undone.
  let ranQuitSteps = false
  let schedule: NodeJS.Timeout | undefined

  // Returns a copy, so a caller that changes it does not change `state`.
  const getState = (): DesktopUpdateState => ({ ...state })
  const isUpdating = () => state.status === 'downloading' || state.status === 'installing'

  function publish(patch: Partial<DesktopUpdateState>): DesktopUpdateState {
    // Fields missing from the patch keep their values: a patch with just `downloadPercent` leaves
    // the status alone.
    state = { ...state, ...patch }
    deps.onStateChange(getState())
    return getState()
  }

  function publishFailure(code: string, errorMessage: string, patch: Partial<DesktopUpdateState>) {
    // `onInstallFailed` runs first: it restarts the checks, which would overwrite the error status.
    if (ranQuitSteps) deps.onInstallFailed()
    // Cleared so that a second failure does not undo the quit steps again.
    ranQuitSteps = false
    publish({ status: 'error', errorMessage, ...patch })
    report('error', { error_code: code, error_summary: errorMessage.slice(0, 1000) })
  }

  /** Reports are only statistics, so a failed one is ignored. */
  function report(eventType: string, extras?: Record<string, string>) {
    // When no policy is held, the event is reported for the pending install, if there is one.
    const version = policy?.targetVersion ?? record.pendingVersion()
    api.reportEvent(eventType, version, extras).catch(() => {})
  }

  async function checkForPolicy(reason: UpdateCheckReason = 'manual'): Promise<DesktopUpdateState> {
    // This is checked again after the response: a download that began meanwhile keeps its policy.
    const isSuperseded = () => reason !== 'feed-changed' && isUpdating()
    // `download` calls this with 'feed-changed' while the status is 'downloading', so that reason
    // has to get through; otherwise the status would stay at 'downloading'.
    if (!updater || isSuperseded()) return getState()
    try {
      // Recorded before the request, so a failed check also counts as recent and `checkIfStale`
      // does not repeat it on every call.
      record.recordCheck()
      publish({ status: 'checking', errorMessage: '', checkReason: reason })
      const offer = await api.fetchPolicy()
      if (isSuperseded()) return getState()
      policy = offer
      if (!offer) return publish({ status: 'up_to_date', ...NO_UPDATE, errorMessage: '' })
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
      if (isSuperseded()) return getState()
      // A failed check also drops an earlier offer, so `startDownload` throws until a check finds
      // one again.
      policy = undefined
      const errorMessage = messageOf(error, '更新策略检查失败。')
      return publish({ status: 'error', ...NO_UPDATE, errorMessage })
    }
  }

  async function startDownload(request: UpdateStartRequest): Promise<DesktopUpdateState> {
    if (!updater || !target) throw new Error('当前客户端不支持自动更新。')
    // A repeated request is not an error; it gets the current state.
    if (starting || isUpdating()) return getState()
    if (!policy) throw new Error('当前没有可下载的更新。')
    starting = true
    try {
      // Only the updater can read the Windows feed, so refresh the policy instead.
      if (target.platform === 'windows') await checkForPolicy('feed-changed')
      // The refresh may have failed or found no offer. It has published that result already, so
      // there is nothing to add.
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
        const isOffered = await validateFeed(deps.fetch, feedUrl, targetVersion, sources)
        // The feed does not offer the policy's version, so a new check replaces both the policy
        // and the 'downloading' status.
        if (!isOffered) return await checkForPolicy('feed-changed')
      }
      updater.setFeed(target.feed(feedUrl))
      report('download_started')
      // Stage the path before the check: a cached package triggers "update-downloaded" immediately.
      record.stageResumePath(resumePath)
      await updater.checkForUpdates()
      // Progress and completion arrive through the updater's events, not through this return
      // value.
      return getState()
    } catch (error) {
      const message = messageOf(error, '更新下载启动失败。')
      publishFailure('DOWNLOAD_START_FAILED', message, { required })
      // The failure is published for the page and also rejects the caller's promise.
      throw error
    }
  }

  async function install(updater: PlatformUpdater, target: UpdateTarget, details: unknown[]) {
    if (!policy || preparing) return
    preparing = true
    // Read once, so that the steps below concern the same version even if `policy` changes during
    // an await.
    const { required, targetVersion, sha256 } = policy
    publish({ status: 'installing', required, downloadPercent: 100, errorMessage: '' })
    report('downloaded')
    try {
      // A package that reports no version counts as matching. With policy 1.4.0, a reported 1.3.9
      // throws.
      if ((target.downloadedVersion(details) ?? targetVersion) !== targetVersion) {
        throw new Error('下载完成的更新版本与策略版本不一致。')
      }
      await verifyDownload(updater, details, sha256)
      // Must come before `saveRecovery`, which does nothing without a pending install. If a later
      // step fails, the record stays, but a launch of the old version does not count it as
      // completed.
      const resumePath = record.beginInstall(targetVersion)
      record.saveRecovery(await deps.prepareForInstall(resumePath))
      report('install_started')
      await deps.beforeInstall()
      ranQuitSteps = true
      // The drain can take minutes while the user keeps working, so save the page state again. If
      // that fails, the first snapshot stays.
      await deps
        .prepareForInstall(resumePath)
        .then(record.saveRecovery)
        .catch(() => {})
      updater.quitAndInstall()
    } catch (error) {
      const message = messageOf(error, '更新前保存恢复状态失败。')
      publishFailure('RECOVERY_SAVE_FAILED', message, { required, downloadPercent: 100 })
    } finally {
      preparing = false
    }
  }

  function handleUpdateNotAvailable() {
    // A required offer keeps its policy, so that the download can be tried again; an optional one
    // is dropped.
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
      // Progress that arrives in another status is ignored, so it cannot overwrite the 100 percent
      // set by `install`.
      if (state.status === 'downloading') {
        publish({ downloadPercent: wholePercent(progress?.percent) })
      }
    })
    updater.on('update-not-available', handleUpdateNotAvailable)
    updater.on('error', (error) => {
      // Without a policy there is no offered update that the error could belong to, so the state
      // is left alone.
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
      // If the saved time cannot be parsed, the age is NaN, the comparison below is false and a
      // check runs. With the default limit, an age of 10 minutes returns the current state and 20
      // minutes starts a check.
      const age = Date.now() - record.lastCheckAt()
      return age < maximumAgeMs ? getState() : checkForPolicy('focus')
    },
    startScheduledChecks() {
      // A second call while the timer runs does nothing, so there is one interval at a time.
      if (!updater || schedule) return
      // The interval first fires after six hours, so the first check is made here.
      void checkForPolicy('startup')
      schedule = setInterval(() => void checkForPolicy('interval'), CHECK_INTERVAL_MS)
    },
    stopScheduledChecks() {
      clearInterval(schedule)
      // Unset so that `startScheduledChecks` can start the checks again.
      schedule = undefined
    },
    getInstallationId: () => record.installationId,
    consumeResumePath: record.consumeResumePath,
    consumeRecoveryState: record.consumeRecoveryState,
    /** Resolves false if this launch does not follow an install. */
    reportSuccessfulRestart: (): Promise<boolean> =>
      record.settleSuccess((eventId) =>
        api.reportEvent('success', deps.version, { event_id: eventId }),
      ),
  }
}

function wholePercent(percent: unknown): number | null {
  // Null means that the progress is unknown, which differs from 0. Otherwise 45.6 becomes 46 and
  // 104 becomes 100.
  if (typeof percent !== 'number' || !Number.isFinite(percent)) return null
  return Math.min(100, Math.max(0, Math.round(percent)))
}

function messageOf(error: unknown, fallback: string): string {
  // `||` also uses the fallback when `userErrorMessage` returns an empty text, and so does a
  // thrown value that is not an `Error`.
  return (error instanceof Error && userErrorMessage(error)) || fallback
}
