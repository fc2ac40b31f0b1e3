/*
 * Keeps the installation id, the time of the last check and the pending install in a JSON store,
 * so that they outlive the restart. The store is read once; after that, reads and writes go
 * through the one `saved` object, which is written back whole. `beginInstall` notes the target
 * version before the restart, and a later launch counts the install as completed when it runs that
 * version. A completed install is forgotten once its success is reported and no recovery state is
 * waiting, in whichever order that happens.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { UpdateRecoveryState } from '../../../contract/updates'
import type { JsonFileStore } from '../files/json-file-store'
import { optionalField, stringField } from '../schemas/tolerant-fields'
import { minimalRecoveryState, safeRecoveryState } from './safe-recovery-state'
import { safeResumePath } from './safe-resume-path'

const PendingInstallRecordSchema = v.object({
  /** Every attempt to report success reuses this id, so that the service counts it once. */
  eventId: v.fallback(v.string(), () => `success:${randomUUID()}`),
  previousVersion: stringField,
  targetVersion: v.string(),
  resumePath: stringField,
  recovery: v.optional(v.unknown()),
  successReported: optionalField(v.boolean()),
  recoveryConsumed: optionalField(v.boolean()),
})

const PersistedUpdateStateSchema = v.object({
  installationId: v.fallback(v.string(), () => randomUUID()),
  lastCheckAt: optionalField(v.string()),
  stagedResumePath: optionalField(v.string()),
  pendingInstall: optionalField(PendingInstallRecordSchema),
})

/** The update state that persists across restarts. */
export interface InstallRecord {
  readonly installationId: string
  /** The target version of an install whose outcome is not settled yet. */
  pendingVersion(): string | undefined
  lastCheckAt(): number
  recordCheck(): void
  stageResumePath(path: string): void
  /** Records that the next launch may be the target version. Returns the path to resume at. */
  beginInstall(targetVersion: string): string
  saveRecovery(recovery: unknown): void
  consumeResumePath(): string | undefined
  consumeRecoveryState(): UpdateRecoveryState | null
  /**
   * Reports a completed install. Resolves false if there was none; a failed report changes nothing.
   */
  settleSuccess(report: (eventId: string) => Promise<void>): Promise<boolean>
}

export function openInstallRecord(store: JsonFileStore, runningVersion: string): InstallRecord {
  const saved = v.parse(PersistedUpdateStateSchema, store.load())
  const save = () => store.save(saved)
  // Saves at once, so that an installation id generated by the schema's fallback is the same on
  // the next launch.
  save()

  // With 1.3.0 pending, a launch of 1.3.0 gets the record, but a launch that still runs 1.2.0 gets
  // undefined.
  const completedInstall = () =>
    saved.pendingInstall?.targetVersion === runningVersion ? saved.pendingInstall : undefined
  const forgetInstall = () => {
    delete saved.pendingInstall
    delete saved.stagedResumePath
  }

  const install = completedInstall()
  // Taken at launch and held apart from `saved`, so the path can still be consumed after
  // `forgetInstall` has removed the record.
  let resumePath =
    install && !install.recoveryConsumed ? safeResumePath(install.resumePath) : undefined

  return {
    installationId: saved.installationId,
    pendingVersion: () => saved.pendingInstall?.targetVersion,
    lastCheckAt: () => Date.parse(saved.lastCheckAt ?? ''),
    recordCheck() {
      saved.lastCheckAt = new Date().toISOString()
      save()
    },
    stageResumePath(path) {
      saved.stagedResumePath = path
      save()
    },
    beginInstall(targetVersion) {
      const path = safeResumePath(saved.stagedResumePath)
      // Replaces any earlier pending install. The minimal recovery state means there is something
      // to restore even if `saveRecovery` is not reached.
      saved.pendingInstall = {
        eventId: `success:${randomUUID()}`,
        previousVersion: runningVersion,
        targetVersion,
        resumePath: path,
        recovery: minimalRecoveryState(path),
      }
      save()
      return path
    },
    saveRecovery(recovery) {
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
      const pending = completedInstall()
      if (!pending?.recovery || pending.recoveryConsumed) return null
      const recovery = safeRecoveryState(pending.recovery, pending.resumePath)
      pending.recoveryConsumed = true
      delete pending.recovery
      // While the success is unreported the record stays, because `settleSuccess` still needs its
      // event id.
      if (pending.successReported) forgetInstall()
      save()
      return recovery
    },
    async settleSuccess(report) {
      const pending = completedInstall()
      if (!pending) return false
      if (!pending.successReported) {
        await report(pending.eventId)
        pending.successReported = true
      }
      // Keeps the record while a recovery state waits; `consumeRecoveryState` then removes it, and
      // `successReported` prevents a second report until then.
      if (!pending.recovery || pending.recoveryConsumed) forgetInstall()
      save()
      return true
    },
  }
}
