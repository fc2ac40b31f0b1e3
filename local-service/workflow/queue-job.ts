import { HttpError } from '../http/http-error'
import { isActive, type Job, type WorkflowName } from '../projects/job'
import type { ProjectRecord } from '../projects/project-record'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'

/** Queues a job. A project runs one job at a time. */
export function queueJob(
  { now }: ServiceContext,
  record: ProjectRecord,
  workflow: WorkflowName,
  details: Partial<Job> = {},
): void {
  if (isActive(record.job)) {
    throw new HttpError(409, 'JOB_RUNNING', '当前任务仍在进行，请稍后再试。')
  }
  record.job = {
    id: newId('job'),
    workflow,
    status: 'queued',
    node: '',
    startedAt: now().toISOString(),
    images: [],
    finishedImages: 0,
    statusBefore: record.project.status,
    retryable: false,
    ...details,
  }
}

/** Resumes an intake job that was waiting for the user. */
export function resumeIntake({ job, project }: ProjectRecord): void {
  if (!job) return
  job.status = 'running'
  job.node = 'parse_brief'
  delete job.waitReason
  project.status = 'not_started'
}
