/*
 * Posts a new brief and follows it into the project that the service creates. The key for the
 * request lives in the workspace store: it is set before the post, reset on success and left in
 * place on failure, so a second attempt carries the same one. Success caches the runtime before
 * the page moves on; failure returns the input through `returnInput` and writes an error row into
 * the brief's conversation.
 */
import { DesktopApiError } from '../../api/client/desktop-api-error'
import { errorMessageText } from '../../api/client/error-message-text'
import { projectPath } from '../../api/page-paths'
import { newBriefKey, postBrief } from '../../api/workspace-api'
import { clearAgentDraft } from '../composer/agent-draft'
import { acceptRuntime } from './answers'
import { returnInput } from './composer'
import { addRuntimeMessage, changeConversation, clearErrorMessages } from './conversation-rows'
import { showNotice } from './notices'
import { whileUnderWay } from './requests'
import { CLOSED_ROUTING, currentDesignerId } from './select-project'
import { openProject } from './session'
import { NEW_BRIEF, type Workspace } from './workspace'
import type { PendingBrief } from './workspace-state'

/**
 * Resolves after a failure too, because the error is caught and shown inside the tracked request.
 */
export async function submitBrief(workspace: Workspace, brief: PendingBrief): Promise<void> {
  const { store } = workspace
  // A repeat after a lost answer must not make a second project.
  const key = store.getState().briefKey || newBriefKey()
  // Stored before the request starts; a key kept only after an answer would be missing exactly
  // when the answer is lost.
  store.setState({ briefKey: key })
  await whileUnderWay(workspace, 'submitBrief', NEW_BRIEF, async () => {
    try {
      const runtime = await postBrief(
        {
          designerId: currentDesignerId(store.getState()),
          brief: brief.content,
          assetIds: brief.assets.map((asset) => asset.id),
          count: brief.count,
          spec: brief.spec,
          useDesignerDefaultImageSpec: brief.useDesignerDefaultImageSpec,
        },
        key,
      )
      const { id } = runtime.project
      // Reset only after the service has answered, so the next brief gets a key of its own.
      store.setState({ briefKey: '' })
      clearAgentDraft()
      changeConversation(workspace, id, { routing: { ...CLOSED_ROUTING, brief } })
      // The runtime is in the cache before `leaveBrief` opens the project, so its entry already
      // exists by then.
      acceptRuntime(workspace, runtime)
      leaveBrief(workspace, id)
    } catch (error) {
      showBriefFailure(workspace, brief, error)
    }
  })
}

/** Follows the brief into its project, unless the user has opened another one meanwhile. */
function leaveBrief(workspace: Workspace, projectId: string): void {
  const { store } = workspace
  // Checked after the answer, since the user may have switched during the request. In that case
  // the project is not opened, but the brief's conversation is still removed below.
  if (store.getState().projectId === NEW_BRIEF) {
    openProject(workspace, projectId)
    workspace.navigate(projectPath(projectId))
  }
  store.setState(({ conversations: { [NEW_BRIEF]: _, ...conversations } }) => ({ conversations }))
}

function showBriefFailure(workspace: Workspace, brief: PendingBrief, error: unknown): void {
  const text = errorMessageText(error)
  const needsImage = error instanceof DesktopApiError && error.code === 'IMAGE_ASSET_REQUIRED'
  // If the brief page is still shown, the text and files join what is in the composer. Otherwise
  // they wait in the `NEW_BRIEF` conversation.
  returnInput(workspace, NEW_BRIEF, { text: brief.content, assets: brief.assets })
  // Ends the waiting row and clears older errors before the new one is added, so the conversation
  // shows one current outcome.
  changeConversation(workspace, NEW_BRIEF, { waitingMessage: undefined })
  clearErrorMessages(workspace, NEW_BRIEF)
  if (needsImage) {
    addRuntimeMessage(workspace, NEW_BRIEF, text, 'designer_image_asset_required')
    showNotice(workspace, 'info', text)
  } else {
    addRuntimeMessage(workspace, NEW_BRIEF, `我没有成功解析这次需求。${text}`, 'designer_error')
    showNotice(workspace, 'error', '需求解析失败，错误信息已放到对话流。')
  }
}
