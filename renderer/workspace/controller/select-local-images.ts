import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { LocalSubmission, WorkspaceState } from './workspace-state'

export function areLocalJobsRunning({ localJobs }: WorkspaceState): boolean {
  return localJobs.some(isRunning)
}

/** Another one follows only where all before it ended unconfirmed. */
export function lastGeneration(jobs: readonly LocalImageJob[]): LocalImageJob | undefined {
  return jobs.findLast((job) => job.kind === 'generation')
}

/** Whether its missing images can still come; those of an unconfirmed end never will. */
export function isUnfinished(job: LocalImageJob | undefined): boolean {
  return job !== undefined && job.status !== 'succeeded' && job.status !== 'outcome_unknown'
}

/** The images of such a job must all be of the size that it began with. */
export function hasUnfinishedManifestJob(jobs: readonly LocalImageJob[]): boolean {
  const job = lastGeneration(jobs)
  return isUnfinished(job) && Boolean(job?.workflowManifestSha256)
}

/** The generation that is being handed to the host, or that the host works on. */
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

/** In the order of their plans; without those of a job that ended unconfirmed, which lacks some. */
export function localFirstImages({ localImages, localJobs }: WorkspaceState): LocalGeneration[] {
  const incomplete = localJobs
    .filter((job) => job.status === 'outcome_unknown')
    .flatMap(({ items }) => items.flatMap(({ results }) => results.map(({ id }) => id)))
  return localImages
    .filter((image) => image.kind === 'generation' && !incomplete.includes(image.id))
    .toSorted((one, other) => (one.planIndex || 1) - (other.planIndex || 1))
}

export function localRevisions({ localImages }: WorkspaceState): LocalGeneration[] {
  return localImages.filter((image) => image.kind === 'revision')
}

function isRunning({ counts }: LocalImageJob): boolean {
  return counts.running > 0 || counts.queued > 0
}
