import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { LocalSubmission, WorkspaceState } from './workspace-state'

export function areLocalJobsRunning({ localJobs }: WorkspaceState): boolean {
  return localJobs.some(isRunning)
}

/** The images of such a job must all be of the size that it began with. */
export function hasUnfinishedManifestJob(jobs: readonly LocalImageJob[]): boolean {
  return jobs.some(
    (job) => job.kind === 'generation' && job.workflowManifestSha256 && job.status !== 'succeeded',
  )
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

/** In the order of their plans. */
export function localFirstImages({ localImages }: WorkspaceState): LocalGeneration[] {
  return localImages
    .filter((image) => image.kind === 'generation')
    .toSorted((one, other) => (one.planIndex || 1) - (other.planIndex || 1))
}

export function localRevisions({ localImages }: WorkspaceState): LocalGeneration[] {
  return localImages.filter((image) => image.kind === 'revision')
}

function isRunning({ counts }: LocalImageJob): boolean {
  return counts.running > 0 || counts.queued > 0
}
