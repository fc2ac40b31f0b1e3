import type { LocalGeneration, LocalImageJob } from '../../../../contract/local-images'
import type { LocalSubmission, WorkspaceState } from '../state/workspace-state'

export function areLocalJobsRunning({ localJobs }: WorkspaceState): boolean {
  return localJobs.some(isRunning)
}

/** The latest generation job. Earlier ones exist only if they ended with an unknown outcome. */
export function lastGeneration(jobs: readonly LocalImageJob[]): LocalImageJob | undefined {
  return jobs.findLast((job) => job.kind === 'generation')
}

/** Whether the job can still produce its missing images; one with an unknown outcome cannot. */
export function isUnfinished(job: LocalImageJob | undefined): boolean {
  return job !== undefined && job.status !== 'succeeded' && job.status !== 'outcome_unknown'
}

/** An unfinished manifest job locks the image spec, so that all its images have the same size. */
export function hasUnfinishedManifestJob(jobs: readonly LocalImageJob[]): boolean {
  const job = lastGeneration(jobs)
  return isUnfinished(job) && Boolean(job?.workflowManifestSha256)
}

/** The generation that is being submitted to the host or is running there. */
export function localSubmission(state: WorkspaceState): LocalSubmission | undefined {
  const { projectId, localSubmissions, localJobs } = state
  const submitted = localSubmissions.findLast((submission) => submission.projectId === projectId)
  if (submitted) return submitted
  const running = localJobs.find(isRunning)
  return running && { projectId, startedAt: Date.parse(running.createdAt) }
}

export function isLocalBusy(state: WorkspaceState): boolean {
  return localSubmission(state) !== undefined
}

/** First-generation local images in plan order, except those of jobs with an unknown outcome. */
export function localInitialImages({ localImages, localJobs }: WorkspaceState): LocalGeneration[] {
  const incomplete = localJobs
    .filter((job) => job.status === 'outcome_unknown')
    .flatMap(({ items }) => items.flatMap(({ results }) => results.map(({ id }) => id)))
  return localImages
    .filter((image) => image.kind === 'generation' && !incomplete.includes(image.id))
    .toSorted((a, b) => (a.planIndex || 1) - (b.planIndex || 1))
}

export function localRevisions({ localImages }: WorkspaceState): LocalGeneration[] {
  return localImages.filter((image) => image.kind === 'revision')
}

function isRunning({ counts }: LocalImageJob): boolean {
  return counts.running > 0 || counts.queued > 0
}
