import { isActiveJobStatus } from '../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'

const VISIBLE_POLL_MS = 2_000
const HIDDEN_POLL_MS = 10_000

/**
 * Follows a running job, and any project until a lost connection is back. A job that waits or has
 * ended goes on only by an answer to the user.
 */
export function runtimePollInterval(
  { data: runtime, status }: { readonly data?: WorkflowRuntime; readonly status: string },
  pageVisible: boolean,
): number | false {
  if (!runtime || runtime.project.workflow_retired) return false
  if (status !== 'error' && !isActiveJobStatus(runtime.job?.status)) return false
  return pageVisible ? VISIBLE_POLL_MS : HIDDEN_POLL_MS
}
