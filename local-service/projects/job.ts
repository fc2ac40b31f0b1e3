import type { RoutingEvaluation } from '../designers/routing'
import type { Message, ProjectStatus } from './project'

export type WorkflowName =
  'project_intake_v2' | 'generation_v2' | 'revision_v2' | 'prompt_regeneration_v2'

export type JobStatus =
  | 'queued'
  | 'running'
  | 'cancel_requested'
  | 'waiting_input'
  | 'succeeded'
  | 'failed'
  | 'canceled'
  | 'outcome_unknown'

export interface Job {
  id: string
  workflow: WorkflowName
  status: JobStatus
  /** The current workflow step; empty while queued. */
  node: string
  startedAt: string
  waitReason?: 'designer_selection' | 'clarification'
  routing?: RoutingEvaluation
  /** Images that the job has to make, and how many of them are done. */
  images: PlannedImage[]
  finishedImages: number
  /** Shown in the conversation once the job has delivered. */
  messageOnDelivery?: Message
  /** The project status to restore if the job ends without a result. */
  statusBefore: ProjectStatus
  retryable: boolean
  errorCode?: string
  errorSummary?: string
}

export interface PlannedImage {
  planIndex: number
  directionId: string | null
  sourceVariantId: string | null
  prompt: string
  parameters: Record<string, unknown>
}

export function isActive(job: Job | null): job is Job {
  return job !== null && ['queued', 'running', 'cancel_requested'].includes(job.status)
}

/** The job as the service's clients see it. */
export function publicJob(job: Job, now: Date) {
  const makesImages = job.workflow !== 'project_intake_v2'
  const remaining = job.images.length - job.finishedImages
  const running = job.status === 'running' && remaining > 0 ? 1 : 0
  return {
    id: job.id,
    status: job.status,
    wait_reason: job.waitReason ?? null,
    result: job.routing ? { routing: job.routing } : null,
    workflow_name: job.workflow,
    phase_key: null,
    current_node: job.status === 'queued' ? '' : currentNode(job),
    partial_result_count: job.finishedImages,
    image_request_counts: makesImages
      ? {
          queued: isActive(job) ? remaining - running : 0,
          running,
          succeeded: job.finishedImages,
          failed: job.status === 'failed' ? remaining : 0,
          canceled: job.status === 'canceled' ? remaining : 0,
          outcome_unknown: job.status === 'outcome_unknown' ? remaining : 0,
        }
      : null,
    required_capability: makesImages ? 'image' : null,
    elapsed_seconds: Math.max(0, Math.floor((now.getTime() - Date.parse(job.startedAt)) / 1000)),
    retryable: job.retryable,
    cancelable: job.status === 'queued',
    error_code: job.errorCode ?? null,
    error_summary: job.errorSummary ?? null,
  }
}

/** The current step's name, with the number of the image in progress for steps that make images. */
function currentNode(job: Job): string {
  const perImage = job.node === 'generate_images' || job.node === 'revise'
  return perImage ? `${job.node}:${job.finishedImages + 1}` : job.node
}
