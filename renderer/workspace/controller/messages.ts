/*
 * Sends the user's input for a project to the service, as a message or as the answer to open
 * questions, and lets the user skip those questions. Both functions accept the answer, adopt the
 * specification and mark the assets stale, in that order; a failure shows a notice and refetches
 * the runtime. The sent rows are cleared last in either case, so they stand until the answer or
 * the notice is in the store.
 */
import type { ImageSpec } from '../../api/records/image-spec'
import type { Project } from '../../api/records/project'
import type { ProjectAsset } from '../../api/records/project-asset'
import {
  postClarificationAnswer,
  postClarificationSkip,
  postProjectMessage,
} from '../../api/workspace-api'
import { acceptProject, acceptRuntime, markAssetsStale, refetchRuntime } from './answers'
import { returnInput } from './composer'
import { changeConversation, NO_SENT_ROWS } from './conversation-rows'
import { showFailure } from './notices'
import { whileUnderWay } from './requests'
import { isClarificationAnswerable } from './select-activity'
import { adoptImageSpec } from './specification'
import type { Workspace } from './workspace'

/**
 * The input as it was when it was sent, kept whole so that a failure can give it back.
 */
interface ProjectMessage {
  readonly text: string
  readonly assets: readonly ProjectAsset[]
  readonly spec: ImageSpec
}

/** Answers the designer's questions where some are open. */
export async function sendProjectMessage(
  workspace: Workspace,
  { id, status }: Project,
  { text, assets, spec }: ProjectMessage,
): Promise<void> {
  const assetIds = assets.map((asset) => asset.id)
  await whileUnderWay(workspace, 'sendProjectMessage', id, async () => {
    try {
      // Decided by the project that the caller passed in. The answer to questions takes the
      // specification along and brings a whole runtime.
      if (status === 'waiting_clarification') {
        const runtime = await postClarificationAnswer(id, text, assetIds, spec)
        acceptRuntime(workspace, runtime)
        adoptImageSpec(workspace, spec, runtime.project)
      } else {
        // An ordinary message sends no specification, only text and asset ids. The answer is a
        // project without a job, hence acceptProject here.
        const { project } = await postProjectMessage(id, text, assetIds)
        acceptProject(workspace, project)
        adoptImageSpec(workspace, spec, project)
      }
      markAssetsStale(workspace, id)
    } catch (error) {
      // The composer gets the assets themselves back, not just the ids that were sent.
      returnInput(workspace, id, { text, assets })
      showFailure(workspace, error)
      void refetchRuntime(workspace, id)
    }
    changeConversation(workspace, id, NO_SENT_ROWS)
  })
}

export async function skipClarification(workspace: Workspace): Promise<void> {
  const state = workspace.store.getState()
  const { projectId, imageSpec } = state
  // Checked at the moment of the call, since the questions may have been settled after the button
  // was drawn; nothing is shown then.
  if (!isClarificationAnswerable(state)) return
  await whileUnderWay(workspace, 'skipClarification', projectId, async () => {
    try {
      // The same imageSpec is sent here and adopted below, whatever the store holds by then.
      const runtime = await postClarificationSkip(projectId, imageSpec)
      acceptRuntime(workspace, runtime)
      adoptImageSpec(workspace, imageSpec, runtime.project)
      markAssetsStale(workspace, projectId)
    } catch (error) {
      showFailure(workspace, error)
      void refetchRuntime(workspace, projectId)
    }
    changeConversation(workspace, projectId, NO_SENT_ROWS)
  })
}
