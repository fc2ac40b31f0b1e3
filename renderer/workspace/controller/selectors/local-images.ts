import type {
  LocalGeneration,
  LocalImageJob,
  RetryImageSpec,
} from '../../../../contract/local-images'
import type { Project } from '../../../api/records/project'
import { localSpecFields, normalizeImageSpec } from '../../image-spec/normalize-image-spec'
import type { LocalSubmission, RuntimeState, WorkspaceState } from '../state/workspace-state'

export function areLocalJobsRunning({ localJobs }: WorkspaceState): boolean {
  return localJobs.some(isRunning)
}

/** The latest generation job, which replaces the earlier ones. */
export function lastGeneration(jobs: readonly LocalImageJob[]): LocalImageJob | undefined {
  return jobs.findLast((job) => job.kind === 'generation')
}

interface GenerationState extends Pick<WorkspaceState, 'localJobs' | 'modelChoice'> {
  readonly runtime: Pick<RuntimeState, 'project'>
}

/**
 * The unfinished generation job that the project waits for. A stopped job counts only if continuing
 * it with the selected model can still deliver the project as it is now.
 */
export function unfinishedGeneration(state: GenerationState): LocalImageJob | undefined {
  const { localJobs, modelChoice, runtime } = state
  const job = lastGeneration(localJobs)
  if (!job || job.status === 'succeeded') return undefined
  if (isRunning(job)) return job
  const canContinue =
    runtime.project?.status !== 'delivered' &&
    job.status !== 'outcome_unknown' &&
    job.profileId === modelChoice &&
    (job.counts.succeeded === 0 || hasCurrentSpec(job, runtime.project))
  return canContinue ? job : undefined
}

/** Whether a stopped generation job offers to continue, which is then the next step. */
export function canContinueGeneration(state: GenerationState): boolean {
  const job = unfinishedGeneration(state)
  return job !== undefined && !isRunning(job)
}

/** Whether the project can no longer use the job, because other images replace its own. */
export function isReplaced(state: WorkspaceState, job: LocalImageJob): boolean {
  const { project } = state.runtime
  return (
    job.kind === 'generation' &&
    (project?.status === 'delivered' || job.id !== lastGeneration(state.localJobs)?.id)
  )
}

/**
 * An unfinished manifest job locks the image spec, so that all its images have the same size. One
 * that stopped without an image does not: the model may have rejected that size.
 */
export function isImageSpecLocked(state: GenerationState): boolean {
  const job = unfinishedGeneration(state)
  return Boolean(job?.workflowManifestSha256 && (isRunning(job) || job.counts.succeeded > 0))
}

function hasCurrentSpec(
  { workflowManifestSha256, imageSpec }: LocalImageJob,
  project: Project | undefined,
): boolean {
  if (!workflowManifestSha256 || !imageSpec || !project) return true
  const current: RetryImageSpec = localSpecFields(normalizeImageSpec(project))
  return (
    imageSpec.size === current.size &&
    imageSpec.resolutionTier === current.resolutionTier &&
    imageSpec.autoAspectRatio === current.autoAspectRatio
  )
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

/** First-generation local images in plan order, except those of jobs that cannot deliver. */
export function localInitialImages(state: WorkspaceState): LocalGeneration[] {
  const { localImages, localJobs, runtime } = state
  const last = lastGeneration(localJobs)
  const undeliverable = localJobs
    .filter((job) => job.kind === 'generation')
    .filter((job) => job !== last || !canDeliver(job, runtime.project))
    .flatMap(({ items }) => items.flatMap(({ results }) => results.map(({ id }) => id)))
  return localImages
    .filter((image) => image.kind === 'generation' && !undeliverable.includes(image.id))
    .toSorted((a, b) => (a.planIndex || 1) - (b.planIndex || 1))
}

/** The service accepts images only under the project's current manifest. */
export function canDeliver(job: LocalImageJob, project: Project | undefined): boolean {
  if (job.status === 'outcome_unknown') return false
  const sha256 = project?.generation_manifest?.sha256
  return job.status !== 'succeeded' || !sha256 || job.workflowManifestSha256 === sha256
}

export function localRevisions({ localImages }: WorkspaceState): LocalGeneration[] {
  return localImages.filter((image) => image.kind === 'revision')
}

export function isRunning({ counts }: LocalImageJob): boolean {
  return counts.running > 0 || counts.queued > 0
}
