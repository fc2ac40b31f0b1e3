/*
 * Reads the project's server job for the page: whether it runs or waits, why it ended, what can be
 * done with it and how far it is. A retired project counts as having no active or waiting job,
 * whatever the job's status says.
 */
import { isActiveJobStatus } from '../../api/records/workflow-job'
import { INSUFFICIENT_CREDITS } from '../conversation/is-insufficient-credits'
import { isRetired, localConversation } from './select-project'
import type { WorkspaceState } from './workspace-state'

/**
 * A status that isn't listed here, such as `queued`, yields no error text.
 */
const ENDINGS: Record<string, string> = {
  outcome_unknown: '任务结果仍在确认中，请稍后刷新。',
  canceled: '任务已取消，项目和已完成结果均已保留。',
  failed: '任务执行失败，可稍后重试。',
}

export function isServerJobActive(state: WorkspaceState): boolean {
  return !isRetired(state) && isActiveJobStatus(state.runtime.job?.status)
}

export function isWaitingForDesigner(state: WorkspaceState): boolean {
  const { job } = state.runtime
  return (
    !isRetired(state) && job?.status === 'waiting_input' && job.wait_reason === 'designer_selection'
  )
}

export function lacksCredits(state: WorkspaceState): boolean {
  const { job } = state.runtime
  const jobLacksCredits = job?.status === 'failed' && job.error_code === INSUFFICIENT_CREDITS
  // The flag of the conversation covers refusals that left no failed job.
  return jobLacksCredits || localConversation(state).insufficientCredits
}

/** Why the last job ended badly; "" when it didn't, or when credits were the cause. */
export function jobErrorText(state: WorkspaceState): string {
  const { job } = state.runtime
  // The job's own summary goes before the text from `ENDINGS`, which also steps in for an empty
  // one.
  const ending = job && ENDINGS[job.status]
  return ending && !lacksCredits(state) ? job.error_summary || ending : ''
}

export function canRetryJob({ runtime: { job } }: WorkspaceState): boolean {
  // While the outcome is unknown the job may still have succeeded, and a retry could do its work
  // twice.
  return job?.retryable === true && job.status !== 'outcome_unknown'
}

export function canCancelJob({ runtime: { job } }: WorkspaceState): boolean {
  return job?.status === 'queued' && job.cancelable === true
}

/** Milliseconds. */
export function jobStartTime({ runtime }: WorkspaceState): number {
  // Counts back from the arrival of the data: received at 100000 with 30 seconds elapsed gives
  // 70000. Negative times count as 0.
  return (runtime.receivedAt || Date.now()) - Math.max(0, runtime.job?.elapsed_seconds ?? 0) * 1000
}

/** How many images the running job is to make, when that is known. */
export function progressTargetCount({ runtime: { project } }: WorkspaceState): number | undefined {
  const wanted = project?.target_image_count
  return project?.resolved_target_image_count ?? (typeof wanted === 'number' ? wanted : undefined)
}
