/*
 * Ends, cancels and retries the job held by a project record. A table maps each ending to the
 * fields it writes to the job, including whether a retry is allowed. Ending a job also settles the
 * project's status with the help of the status saved when the job was queued, and a retry clears
 * the error and puts the same job back in the queue.
 */
import { HttpError } from '../http/http-error'
import { applyImageSpec } from '../projects/freeze-manifest'
import { readImageSpec } from '../projects/image-spec'
import { isActive, type Job } from '../projects/job'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'

type EndingDetails = Pick<Job, 'status' | 'retryable' | 'errorCode' | 'errorSummary'>

/** The outcomes of a job that does not succeed. */
const ENDINGS = {
  failed: {
    status: 'failed',
    retryable: true,
    errorSummary: '图片服务暂时繁忙，已完成的图片会保留，请稍后重试。',
  },
  failed_technically: {
    status: 'failed',
    retryable: true,
    errorSummary: 'image model api error: invalid size 3024x1296',
  },
  failed_permanently: {
    status: 'failed',
    retryable: false,
    errorSummary: '这次任务无法继续，请重新生成。',
  },
  insufficient_credits: {
    status: 'failed',
    retryable: true,
    errorCode: 'INSUFFICIENT_CREDITS',
    errorSummary: '当前积分不足，请充值后再试。',
  },
  canceled: { status: 'canceled', retryable: true },
  outcome_unknown: { status: 'outcome_unknown', retryable: false },
} as const satisfies Record<string, EndingDetails>

export type JobEnding = keyof typeof ENDINGS

export function endJob({ job, project }: ProjectRecord, ending: JobEnding): void {
  if (!isActive(job)) throw new HttpError(409, 'JOB_ENDED', '任务已经结束。')
  // Fields that an ending does not name are left alone, so a cancellation writes no error. The
  // choice of project status below reads the job status set here, so this must come first.
  Object.assign(job, ENDINGS[ending])
  // A delivered project stays delivered, and a canceled generation can be started again.
  project.status =
    job.status === 'canceled' || job.statusBefore === 'delivered' ? job.statusBefore : 'failed'
}

export function cancelJob(record: ProjectRecord): void {
  // Once the first step has set the job running, it can no longer be canceled.
  if (record.job?.status !== 'queued') {
    throw new HttpError(409, 'NOT_CANCELABLE', '任务已经开始执行，无法取消。')
  }
  endJob(record, 'canceled')
}

/** Requeues an ended job, keeping its finished images. */
export function retryJob(
  { records, now }: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const { job, project } = record
  if (!job?.retryable) throw new HttpError(409, 'NOT_RETRYABLE', '这个任务不能重试。')
  applyImageSpec(records, record, readImageSpec(body))
  // Being queued makes the next step start from the workflow's queued entry, whatever node the job
  // stopped at. finishedImages is not reset: with 2 of 4 images done, work resumes at the third.
  job.status = 'queued'
  // Blocks a second retry until the job has ended again in a retryable way.
  job.retryable = false
  job.startedAt = now().toISOString()
  delete job.errorCode
  delete job.errorSummary
  // For workflows other than generation, the project returns to its status from before the job.
  project.status = job.workflow === 'generation_v2' ? 'generating' : job.statusBefore
}
