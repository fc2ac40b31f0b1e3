import * as v from 'valibot'
import {
  maybe,
  maybeBoolean,
  maybeNumber,
  maybeString,
  openEnum,
  openObject,
} from '../../../contract/tolerant-schema'
import { RoutingEvaluationSchema } from './designer-routing'

const WorkflowJobStatusSchema = openEnum<
  | 'queued'
  | 'running'
  | 'cancel_requested'
  | 'waiting_input'
  | 'succeeded'
  | 'failed'
  | 'canceled'
  | 'outcome_unknown'
>()
export type WorkflowJobStatus = v.InferOutput<typeof WorkflowJobStatusSchema>

const WorkflowNameSchema = openEnum<
  | 'project_intake_v2'
  | 'generation_v2'
  | 'designer_session_v3'
  | 'revision_v2'
  | 'prompt_regeneration_v2'
>()
export type WorkflowName = v.InferOutput<typeof WorkflowNameSchema>

const count = v.fallback(v.number(), 0)
const ImageRequestCountsSchema = openObject({
  queued: count,
  running: count,
  succeeded: count,
  failed: count,
  canceled: count,
  outcome_unknown: count,
})
export type ImageRequestCounts = v.InferOutput<typeof ImageRequestCountsSchema>

/** The current or latest run of a project's workflow on the service. */
export const WorkflowJobSchema = openObject({
  id: v.string(),
  status: WorkflowJobStatusSchema,
  /** What a "waiting_input" job waits for, such as "designer_selection". */
  wait_reason: maybeString,
  result: maybe(openObject({ routing: maybe(RoutingEvaluationSchema) })),
  workflow_name: v.fallback(WorkflowNameSchema, ''),
  phase_key: maybeString,
  /** A node's name, or "name:2" for its second occurrence. */
  current_node: maybeString,
  partial_result_count: maybeNumber,
  image_request_counts: maybe(ImageRequestCountsSchema),
  required_capability: maybeString,
  /** The elapsed time as of the runtime's `server_time`. */
  elapsed_seconds: maybeNumber,
  retryable: maybeBoolean,
  cancelable: maybeBoolean,
  error_code: maybeString,
  error_summary: maybeString,
})
export type WorkflowJob = v.InferOutput<typeof WorkflowJobSchema>

export function isActiveJobStatus(status: WorkflowJobStatus | undefined): boolean {
  return status === 'queued' || status === 'running' || status === 'cancel_requested'
}

/** Whether the job has ended without success. */
export function isStoppedJob(job: WorkflowJob): boolean {
  return ['failed', 'canceled', 'outcome_unknown'].includes(job.status)
}

/** An unknown outcome may still turn into images, so that job is never retried. */
export function isRetryableJob(job: WorkflowJob): boolean {
  return job.retryable === true && job.status !== 'outcome_unknown'
}
