/*
 * Sends the user's reply in a project's conversation, or skips the clarification questions that
 * are open. Both run as tracked requests: a success puts the response into the workspace state and
 * marks the assets stale, while a failure shows the error and refetches the runtime. The pending
 * messages are cleared in either case.
 */
import { errorMessageText } from '../../../api/client/error-message-text'
import type { ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { ProjectAsset } from '../../../api/records/project-asset'
import {
  postClarificationAnswer,
  postClarificationSkip,
  postProjectMessage,
} from '../../../api/workspace-api'
import { isClarificationAnswerable } from '../selectors/activity'
import type { Workspace } from '../state/workspace'
import { NO_PENDING_MESSAGES, updateConversation } from '../updates/conversation'
import {
  acceptRuntime,
  markAssetsStale,
  refetchRuntime,
  setOpenProject,
} from '../updates/query-cache'
import { restoreInput, sendInput } from '../updates/restore-input'
import { showError } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { adoptImageSpec } from './image-spec'

/**
 * `spec` is part of the request only when answering a clarification. A plain message sends the
 * text and assets alone, and the spec is adopted after the response.
 */
interface ProjectMessage {
  readonly text: string
  readonly assets: readonly ProjectAsset[]
  readonly spec: ImageSpec
}

/** Sends the text as the answer to open clarification questions, or else as a plain message. */
export async function sendProjectMessage(
  workspace: Workspace,
  { id, status }: Project,
  { text, assets, spec }: ProjectMessage,
): Promise<void> {
  const assetIds = assets.map((asset) => asset.id)
  // Kept outside the `try` so that a failure can restore the same text and assets that were sent.
  const input = { composerText: text, composerAssets: assets }
  await trackRequest(workspace, 'sendProjectMessage', id, async () => {
    try {
      if (status === 'waiting_clarification') {
        const runtime = await sendInput(workspace, input, () =>
          postClarificationAnswer(id, text, assetIds, spec),
        )
        // This response is a whole runtime, so no refetch follows as it does for a plain message.
        acceptRuntime(workspace, runtime)
        adoptImageSpec(workspace, spec, runtime.project)
      } else {
        const { project } = await sendInput(workspace, input, () =>
          postProjectMessage(id, text, assetIds),
        )
        setOpenProject(workspace, project)
        // The size of a failed project is saved only when its images are generated again.
        if (status !== 'failed') adoptImageSpec(workspace, spec, project)
        // The message may have started a job, which this response does not include.
        void refetchRuntime(workspace, id)
      }
      markAssetsStale(workspace, id)
    } catch (error) {
      showError(workspace, error)
      restoreInput(workspace, id, input, errorMessageText(error))
      void refetchRuntime(workspace, id)
    }
    // The `catch` does not rethrow, so this runs after a failure too.
    updateConversation(workspace, id, NO_PENDING_MESSAGES)
  })
}

/**
 * Does nothing unless the open questions can still be answered. There is no typed input to restore
 * after a failure.
 */
export async function skipClarification(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  // The id and spec are read once, before the request, so opening another project meanwhile does
  // not redirect the updates below.
  const { projectId, imageSpec } = state
  if (!isClarificationAnswerable(state)) return
  await trackRequest(workspace, 'skipClarification', projectId, async () => {
    try {
      const runtime = await postClarificationSkip(projectId, imageSpec)
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, imageSpec, runtime.project)
      markAssetsStale(workspace, projectId)
    } catch (error) {
      showError(workspace, error)
      void refetchRuntime(workspace, projectId)
    }
    updateConversation(workspace, projectId, NO_PENDING_MESSAGES)
  })
}
