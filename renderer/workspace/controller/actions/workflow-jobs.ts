/*
 * Cancels or retries the job of the project on display. Both operations hand their request to
 * `changeJob`, which guards against repeats, tracks the request and puts the returned runtime into
 * the cache.
 */
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import { postJobCancel, postJobRetry } from '../../../api/workspace-api'
import { isRequestPending } from '../selectors/activity'
import type { Workspace } from '../state/workspace'
import { updateConversation } from '../updates/conversation'
import { acceptRuntime, refetchRuntime } from '../updates/query-cache'
import { showError } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { commitImageSpec } from './image-spec'

export function cancelWorkflowJob(workspace: Workspace): Promise<void> {
  return changeJob(workspace, 'cancelWorkflowJob', postJobCancel)
}

export function retryWorkflowJob(workspace: Workspace): Promise<void> {
  return changeJob(workspace, 'retryWorkflowJob', async (jobId, projectId) => {
    // The image specification is committed first, and its result goes along with the retry.
    // Messages and the credit warning are cleared after the post, so a rejected retry leaves them
    // visible.
    const runtime = await postJobRetry(jobId, commitImageSpec(workspace))
    updateConversation(workspace, projectId, { runtimeMessages: [], insufficientCredits: false })
    return runtime
  })
}

async function changeJob(
  workspace: Workspace,
  kind: 'cancelWorkflowJob' | 'retryWorkflowJob',
  change: (jobId: string, projectId: string) => Promise<WorkflowRuntime>,
): Promise<void> {
  const state = workspace.store.getState()
  const { projectId, runtime } = state
  const { job } = runtime
  // Without a job there is nothing to change, and a second click during the same kind of request
  // is ignored.
  if (!job || isRequestPending(state, kind)) return
  await trackRequest(workspace, kind, projectId, async () => {
    try {
      // Job and project are those read at the start, so switching projects meanwhile does not
      // redirect the request.
      acceptRuntime(workspace, await change(job.id, projectId))
    } catch (error) {
      showError(workspace, error)
      // The service may have changed the job although the request failed, so the real state is
      // fetched again. Nothing waits for that fetch.
      void refetchRuntime(workspace, projectId)
    }
  })
}
