import type {
  LocalImageItemStatus,
  LocalImageJob,
  LocalImageJobResult,
} from '../../../../contract/local-images'
import type { LocalImageJobRecord } from './queue-records'

// A job's status is the first of these that any of its items has.
const STATUSES_BY_PRIORITY = [
  'running',
  'queued',
  'paused',
  'outcome_unknown',
  'failed',
  'canceled',
  'succeeded',
] as const satisfies readonly LocalImageItemStatus[]

const SETTLED: readonly LocalImageItemStatus[] = [
  'succeeded',
  'failed',
  'canceled',
  'outcome_unknown',
  'paused',
]

/** The job as exposed to pages, without its owner and inputs. */
export function publicJob(job: LocalImageJobRecord): LocalImageJob {
  const counts = Object.fromEntries(
    STATUSES_BY_PRIORITY.map((status) => [
      status,
      job.items.filter((item) => item.status === status).length,
    ]),
  ) as LocalImageJob['counts']
  // A failed item keeps the size that it was last requested with.
  const item = job.items.find(({ status }) => status === 'succeeded') ?? job.items[0]
  const { workflowManifestSha256, size, resolutionTier, autoAspectRatio } = item?.input ?? {}
  return {
    workflowManifestSha256,
    imageSpec: { size, resolutionTier, autoAspectRatio },
    id: job.id,
    projectId: job.projectId ?? '',
    profileId: job.profileId,
    kind: job.kind,
    createdAt: job.createdAt,
    updatedAt: job.updatedAt ?? job.createdAt,
    status: STATUSES_BY_PRIORITY.find((status) => counts[status] > 0) ?? 'succeeded',
    counts,
    items: job.items.map(({ id, planIndex, status, results, error }) => ({
      id,
      planIndex,
      status,
      results,
      error,
    })),
  }
}

export function jobResult(job: LocalImageJobRecord): LocalImageJobResult {
  const view = publicJob(job)
  return { ...view, items: view.items.flatMap(({ results }) => results) }
}

/** Whether the job will stay as it is until the user acts. */
export function isSettled(job: LocalImageJobRecord): boolean {
  return job.items.every(({ status }) => SETTLED.includes(status))
}
