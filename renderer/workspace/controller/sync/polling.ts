import { isActiveJobStatus } from '../../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'

const VISIBLE_POLL_MS = 2_000
const HIDDEN_POLL_MS = 10_000

/**
 * Polls while a job is active or the last poll failed. A waiting or finished job changes only in
 * response to the user's own requests.
 */
export function runtimePollInterval(
  { data: runtime, status }: { readonly data?: WorkflowRuntime; readonly status: string },
  pageVisible: boolean,
): number | false {
  if (!runtime || runtime.project.workflow_retired) return false
  if (status !== 'error' && !isActiveJobStatus(runtime.job?.status)) return false
  return pageVisible ? VISIBLE_POLL_MS : HIDDEN_POLL_MS
}
