/*
 * Cancels or retries the service's job that the store holds. Both go through changeJob, which
 * sends the request, accepts the runtime it answers with, and shows a failure as a notice.
 */
import type { WorkflowRuntime } from '../../api/records/workflow-runtime'
import { postJobCancel, postJobRetry } from '../../api/workspace-api'
import { acceptRuntime, refetchRuntime } from './answers'
import { changeConversation } from './conversation-rows'
import { showFailure } from './notices'
import { whileUnderWay } from './requests'
import { isUnderWay } from './select-activity'
import { commitImageSpec } from './specification'
import type { Workspace } from './workspace'

export function cancelWorkflowJob(workspace: Workspace): Promise<void> {
  return changeJob(workspace, 'cancelWorkflowJob', postJobCancel)
}

export function retryWorkflowJob(workspace: Workspace): Promise<void> {
  return changeJob(workspace, 'retryWorkflowJob', async (jobId, projectId) => {
    const runtime = await postJobRetry(jobId, commitImageSpec(workspace))
    // Comes after the request, so a refused retry throws first and leaves the messages in place.
    changeConversation(workspace, projectId, { runtimeMessages: [], insufficientCredits: false })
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
  // Only the same kind blocks: a cancel can still go out while a retry is under way.
  if (!job || isUnderWay(state, kind)) return
  await whileUnderWay(workspace, kind, projectId, async () => {
    try {
      acceptRuntime(workspace, await change(job.id, projectId))
    } catch (error) {
      showFailure(workspace, error)
      // A refusal can mean that the job has moved on, so the page asks for its present state. The
      // action doesn't wait for that answer.
      void refetchRuntime(workspace, projectId)
    }
  })
}
