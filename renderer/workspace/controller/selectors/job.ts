import {
  isActiveJobStatus,
  isRetryableJob,
  type WorkflowJob,
} from '../../../api/records/workflow-job'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { INSUFFICIENT_CREDITS } from '../../conversation/is-insufficient-credits'
import { workflowKind } from '../../conversation/progress/workflow-job-progress'
import type { WorkspaceState } from '../state/workspace-state'
import { canContinueGeneration, lastGeneration } from './local-images'
import { isRetired, localConversation } from './project'

const STOPPED_JOB_MESSAGES: Record<string, string> = {
  outcome_unknown: '任务结果仍在确认中，请稍后刷新。',
  canceled: '任务已取消，项目和已完成结果均已保留。',
  failed: '任务执行失败，可稍后重试。',
}

export function isServerJobActive(state: WorkspaceState): boolean {
  return !isRetired(state) && isActiveJobStatus(state.runtime.job?.status)
}

export function isWaitingForDesigner(state: WorkspaceState): boolean {
  const { job } = state.runtime
  return !isRetired(state) && job !== undefined && needsDesigner(job)
}

export function needsDesigner({ status, wait_reason }: WorkflowJob): boolean {
  return status === 'waiting_input' && wait_reason === 'designer_selection'
}

/** Whether the last generation, by the service or locally, may have made images after all. */
export function isGenerationUncertain({ runtime, localJobs }: WorkspaceState): boolean {
  return [runtime.job, lastGeneration(localJobs)].some((job) => job?.status === 'outcome_unknown')
}

/** Whether an own model has delivered the project in place of the service's generation. */
function isDeliveredLocally({ runtime: { project, job }, localJobs }: WorkspaceState): boolean {
  return (
    project?.status === 'delivered' &&
    job !== undefined &&
    workflowKind(job) === 'generation' &&
    lastGeneration(localJobs)?.status === 'succeeded'
  )
}

/** Whether an own model has revised or regenerated an image since the service's job started. */
export function hasNewerLocalVersion(state: WorkspaceState): boolean {
  const startTime = jobStartTime(state)
  return state.localImages.some(
    ({ kind, createdAt }) => kind !== 'generation' && Date.parse(createdAt) > startTime,
  )
}

export function lacksCredits(state: WorkspaceState): boolean {
  const { job } = state.runtime
  const jobLacksCredits =
    job?.status === 'failed' &&
    job.error_code === INSUFFICIENT_CREDITS &&
    !isDeliveredLocally(state)
  return jobLacksCredits || localConversation(state).insufficientCredits
}

/** Why the latest job did not succeed; "" if it did, or if it failed for lack of credits. */
export function jobErrorText(state: WorkspaceState): string {
  if (isDeliveredLocally(state)) return ''
  const { job } = state.runtime
  const defaultMessage = job && STOPPED_JOB_MESSAGES[job.status]
  return defaultMessage && !lacksCredits(state) ? job.error_summary || defaultMessage : ''
}

export function canRetryJob({ runtime: { job } }: WorkspaceState): boolean {
  return job !== undefined && isRetryableJob(job)
}

/** Whether generating retries the service's stopped job, which keeps the finished images. */
export function canContinueServerJob(state: WorkspaceState): boolean {
  return state.modelChoice === SERVER_MODEL && canRetryJob(state)
}

/** Whether generating would make images again that an earlier generation has already made. */
export function remakesImages(state: WorkspaceState): boolean {
  if (canContinueGeneration(state)) return false
  const { project } = state.runtime
  const hasVariants = (project?.variants ?? []).length > 0
  // Without a manifest, each generation is a new job.
  if (hasVariants && project?.generation_manifest && canContinueServerJob(state)) return false
  return hasVariants || state.localImages.some(({ kind }) => kind === 'generation')
}

export function canCancelJob({ runtime: { job } }: WorkspaceState): boolean {
  return job?.status === 'queued' && job.cancelable === true
}

/** The job's start time, in milliseconds since the epoch. */
export function jobStartTime({ runtime }: WorkspaceState): number {
  return (runtime.receivedAt || Date.now()) - Math.max(0, runtime.job?.elapsed_seconds ?? 0) * 1000
}

/** The number of images that the running job will generate, if known. */
export function progressTargetCount({ runtime: { project } }: WorkspaceState): number | undefined {
  const target = project?.target_image_count
  return project?.resolved_target_image_count ?? (typeof target === 'number' ? target : undefined)
}
