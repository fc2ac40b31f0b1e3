import { randomUUID } from 'node:crypto'
import type { UpdateRecoveryState } from '../../../contract/updates'
import { isJsonObject, type JsonFileStore } from '../files/json-file-store'
import { bareRecoveryState, safeRecoveryState } from './safe-recovery-state'
import { safeResumePath } from './safe-resume-path'

interface PersistedUpdateState {
  installationId: string
  lastCheckAt?: string
  stagedResumePath?: string
  pendingInstall?: PendingInstallRecord
}

interface PendingInstallRecord {
  /** The same at every attempt to report the success, so that the service counts it once. */
  eventId: string
  previousVersion: string
  targetVersion: string
  resumePath: string
  recovery?: UpdateRecoveryState
  successReported?: boolean
  recoveryConsumed?: boolean
}

/** What this installation remembers about updates across its restarts. */
export interface InstallRecord {
  readonly installationId: string
  /** The target of an install whose outcome is not settled yet. */
  pendingVersion(): string | undefined
  lastCheckAt(): number
  noteCheck(): void
  stageResumePath(path: string): void
  /** Notes that the next start may be one in the target version; gives the path to return to. */
  beginInstall(targetVersion: string): string
  keepRecovery(recovery: unknown): void
  consumeResumePath(): string | undefined
  consumeRecoveryState(): UpdateRecoveryState | null
  /** False when this start does not follow an install; a failed report changes nothing. */
  settleSuccess(report: (eventId: string) => Promise<void>): Promise<boolean>
}

export function openInstallRecord(store: JsonFileStore, runningVersion: string): InstallRecord {
  const saved = readPersistedState(store)
  const save = () => store.save(saved)
  save()

  const arrived = () =>
    saved.pendingInstall?.targetVersion === runningVersion ? saved.pendingInstall : undefined
  const forgetInstall = () => {
    delete saved.pendingInstall
    delete saved.stagedResumePath
  }

  const install = arrived()
  let resumePath =
    install && !install.recoveryConsumed ? safeResumePath(install.resumePath) : undefined

  return {
    installationId: saved.installationId,
    pendingVersion: () => saved.pendingInstall?.targetVersion,
    lastCheckAt: () => Date.parse(saved.lastCheckAt ?? ''),
    noteCheck() {
      saved.lastCheckAt = new Date().toISOString()
      save()
    },
    stageResumePath(path) {
      saved.stagedResumePath = path
      save()
    },
    beginInstall(targetVersion) {
      const path = safeResumePath(saved.stagedResumePath)
      saved.pendingInstall = {
        eventId: `success:${randomUUID()}`,
        previousVersion: runningVersion,
        targetVersion,
        resumePath: path,
        recovery: bareRecoveryState(path),
      }
      save()
      return path
    },
    keepRecovery(recovery) {
      const pending = saved.pendingInstall
      if (!pending) return
      pending.recovery = safeRecoveryState(recovery, pending.resumePath)
      save()
    },
    consumeResumePath() {
      const path = resumePath
      resumePath = undefined
      return path
    },
    consumeRecoveryState() {
      const pending = arrived()
      if (!pending?.recovery || pending.recoveryConsumed) return null
      const recovery = safeRecoveryState(pending.recovery, pending.resumePath)
      pending.recoveryConsumed = true
      delete pending.recovery
      if (pending.successReported) forgetInstall()
      save()
      return recovery
    },
    async settleSuccess(report) {
      const pending = arrived()
      if (!pending) return false
      if (!pending.successReported) {
        await report(pending.eventId)
        pending.successReported = true
      }
      if (!pending.recovery || pending.recoveryConsumed) forgetInstall()
      save()
      return true
    },
  }
}

function readPersistedState(store: JsonFileStore): PersistedUpdateState {
  const { installationId, lastCheckAt, stagedResumePath, pendingInstall } = store.load()
  return {
    installationId: typeof installationId === 'string' ? installationId : randomUUID(),
    ...(typeof lastCheckAt === 'string' && { lastCheckAt }),
    ...(typeof stagedResumePath === 'string' && { stagedResumePath }),
    ...(isJsonObject(pendingInstall) && {
      pendingInstall: pendingInstall as unknown as PendingInstallRecord,
    }),
  }
}
