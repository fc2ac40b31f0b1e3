import { DesktopApiError } from '../../../api/client/desktop-api-error'
import { errorMessageText } from '../../../api/client/error-message-text'
import { projectPath } from '../../../api/page-paths'
import { newBriefKey, postBrief } from '../../../api/workspace-api'
import { clearAgentDraft } from '../../composer/drafts/agent-draft'
import { CLOSED_ROUTING, currentDesignerId } from '../selectors/project'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import type { PendingBrief } from '../state/workspace-state'
import { addRuntimeMessage, clearErrorMessages, updateConversation } from '../updates/conversation'
import { openProject } from '../updates/open-project'
import { acceptRuntime } from '../updates/query-cache'
import { restoreInput } from '../updates/restore-input'
import { showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'

export async function submitBrief(workspace: Workspace, brief: PendingBrief): Promise<void> {
  const { store } = workspace
  // Reusing the key keeps a retry after a lost response from creating a second project.
  const key = store.getState().briefKey || newBriefKey()
  store.setState({ briefKey: key })
  await trackRequest(workspace, 'submitBrief', NEW_BRIEF, async () => {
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
      store.setState({ briefKey: '' })
      clearAgentDraft()
      updateConversation(workspace, id, { routing: { ...CLOSED_ROUTING, brief } })
      acceptRuntime(workspace, runtime)
      acceptBriefResult(workspace, id)
    } catch (error) {
      handleBriefFailure(workspace, brief, error)
    }
  })
}

/** Opens the new project, unless the user has opened another one in the meantime. */
function acceptBriefResult(workspace: Workspace, projectId: string): void {
  const { store } = workspace
  if (store.getState().projectId === NEW_BRIEF) {
    openProject(workspace, projectId)
    workspace.navigate(projectPath(projectId))
  }
  store.setState(({ conversations: { [NEW_BRIEF]: _, ...conversations } }) => ({ conversations }))
}

function handleBriefFailure(workspace: Workspace, brief: PendingBrief, error: unknown): void {
  const text = errorMessageText(error)
  const needsImage = error instanceof DesktopApiError && error.code === 'IMAGE_ASSET_REQUIRED'
  restoreInput(workspace, NEW_BRIEF, { text: brief.content, assets: brief.assets })
  updateConversation(workspace, NEW_BRIEF, { waitingMessage: undefined })
  clearErrorMessages(workspace, NEW_BRIEF)
  if (needsImage) {
    addRuntimeMessage(workspace, NEW_BRIEF, text, 'designer_image_asset_required')
    showToast(workspace, 'info', text)
  } else {
    addRuntimeMessage(workspace, NEW_BRIEF, `我没有成功解析这次需求。${text}`, 'designer_error')
    showToast(workspace, 'error', '需求解析失败，错误信息已放到对话流。')
  }
}
