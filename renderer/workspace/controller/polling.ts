import { isActiveJobStatus } from '../records/workflow-job'
import type { WorkflowRuntime } from '../records/workflow-runtime'

const VISIBLE_POLL_MS = 2_000
const HIDDEN_POLL_MS = 10_000

/** Follows a running job; one that waits or has ended goes on only by an answer to the user. */
export function runtimePollInterval(
  runtime: WorkflowRuntime | undefined,
  pageVisible: boolean,
): number | false {
  if (runtime?.project.workflow_retired || !isActiveJobStatus(runtime?.job?.status)) return false
  return pageVisible ? VISIBLE_POLL_MS : HIDDEN_POLL_MS
}
