import { isActiveJobStatus } from '../../../api/records/workflow-job'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'

const VISIBLE_POLL_MS = 2_000
const HIDDEN_POLL_MS = 10_000

/**
 * Polls while a job is active, its outcome is unknown or the last poll failed. A waiting or finished
 * job changes only in response to the user's own requests, which an earlier page may have sent.
 */
export function runtimePollInterval(
  { data: runtime, status }: { readonly data?: WorkflowRuntime; readonly status: string },
  pageVisible: boolean,
  mayBeSending: boolean,
): number | false {
  if (!runtime || runtime.project.workflow_retired) return false
  const jobStatus = runtime.job?.status
  const mayChange = isActiveJobStatus(jobStatus) || jobStatus === 'outcome_unknown' || mayBeSending
  if (status !== 'error' && !mayChange) return false
  return pageVisible ? VISIBLE_POLL_MS : HIDDEN_POLL_MS
}
