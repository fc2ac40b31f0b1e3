import type { RoutingEvaluation } from './designer-routing'

export type WorkflowJobStatus =
  | 'queued'
  | 'running'
  | 'cancel_requested'
  | 'waiting_input'
  | 'succeeded'
  | 'failed'
  | 'canceled'
  | 'outcome_unknown'

export type WorkflowName =
  | 'project_intake_v2'
  | 'generation_v2'
  | 'designer_session_v3'
  | 'revision_v2'
  | 'prompt_regeneration_v2'

export type ImageRequestCounts = Partial<
  Record<'queued' | 'running' | 'succeeded' | 'failed' | 'canceled' | 'outcome_unknown', number>
>

/** The current or last run of a project's workflow on the service. */
export interface WorkflowJob {
  id: string
  status: WorkflowJobStatus
  /** Why a "waiting_input" job waits: "designer_selection" or another reason. */
  wait_reason?: string | null
  result?: { routing?: RoutingEvaluation | null } | null
  workflow_name: WorkflowName
  phase_key?: string | null
  /** A node's name, or "name:2" for its second occurrence. */
  current_node?: string | null
  partial_result_count?: number | null
  image_request_counts?: ImageRequestCounts | null
  required_capability?: string | null
  /** As of the runtime's server_time. */
  elapsed_seconds?: number | null
  retryable?: boolean | null
  cancelable?: boolean | null
  error_code?: string | null
  error_summary?: string | null
}

export function isActiveJobStatus(status: WorkflowJobStatus | undefined): boolean {
  return status === 'queued' || status === 'running' || status === 'cancel_requested'
}
