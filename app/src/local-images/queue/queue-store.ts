import { dirname, join } from 'node:path'
import * as v from 'valibot'
import { readRecordFile } from '../../files/json-file-store'
import { appendRecords, readRecordLog } from '../../files/record-log'
import { writeStoreFile } from '../../files/write-atomic'
import { isSettled } from './job-views'
import {
  JobSchema,
  type LocalImageJobRecord,
  type LocalImageSchedulerState,
  QueueSettingsSchema,
} from './queue-records'

/**
 * Stores the queue. Only the jobs that still run are in the queue file, which is rewritten on every
 * change; settled jobs are appended to a log, so that a change costs the same however many there are.
 */
export interface QueueStore {
  readonly state: LocalImageSchedulerState
  /** Saves the state. A settled job is logged again only if it is the changed one. */
  save(changed?: LocalImageJobRecord): void
}

/** Without a path nothing is persisted. */
export function openQueueStore(filePath: string | undefined): QueueStore {
  if (filePath === undefined) {
    return { state: { jobs: [], ...v.parse(QueueSettingsSchema, {}) }, save() {} }
  }
  const logPath = join(dirname(filePath), 'settled-image-jobs.jsonl')
  const { records, content } = readRecordFile(filePath, 'jobs', JobSchema)
  const settledJobs = readRecordLog(logPath, JobSchema)
  // A later record replaces an earlier one of the same job.
  const byId = new Map(settledJobs.map((job) => [job.id, job]))
  for (const job of records) {
    // The job was retried after it had settled, unless the queue file could not be written since.
    if (job.timesLogged >= (byId.get(job.id)?.timesLogged ?? 0)) byId.set(job.id, job)
  }
  const jobs = [...byId.values()].sort((a, b) => firstSequence(a) - firstSequence(b))
  const settings = v.parse(QueueSettingsSchema, content)
  // The log can outlive a queue file that was set aside.
  const sequence = Math.max(settings.sequence, jobs.at(-1)?.items.at(-1)?.sequence ?? 0)
  const state = { ...settings, jobs, sequence }
  const logged = new WeakSet(settledJobs)

  return {
    state,
    save(changed) {
      if (changed) logged.delete(changed)
      const unlogged = state.jobs.filter((job) => !logged.has(job))
      const settled = unlogged.filter(isSettled)
      for (const job of settled) job.timesLogged += 1
      if (settled.length > 0) appendRecords(logPath, settled)
      for (const job of settled) logged.add(job)
      const running = unlogged.filter((job) => !logged.has(job))
      writeStoreFile(filePath, JSON.stringify({ ...state, jobs: running }))
    },
  }
}

function firstSequence({ items }: LocalImageJobRecord): number {
  return items[0]?.sequence ?? 0
}
