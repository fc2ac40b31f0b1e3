/*
 * Sends a new brief to the service and carries the outcome back into the workspace. Before the
 * request, the draft, its key and the first draft sent under that key go into `unsentWork`;
 * success clears all three, while failure clears only the pending draft, so the next attempt
 * reuses the key. On success the runtime is cached and the user is taken to the project if the
 * brief page is still open. If a reused key brought back a project made from an earlier wording,
 * whatever that project lacks is returned to the composer. On failure, text, files and options go
 * back to where the user can send them again.
 */
import { DesktopApiError } from '../../../api/client/desktop-api-error'
import { errorMessageText } from '../../../api/client/error-message-text'
import { projectPath } from '../../../api/page-paths'
import { recheckCurrentUser } from '../../../api/queries/current-user'
import type { Project } from '../../../api/records/project'
import { newBriefKey, postBrief } from '../../../api/workspace-api'
import { type BriefDraft, EMPTY_BRIEF } from '../../composer/drafts/unsent-work'
import { homeImageSpec } from '../../image-spec/home-image-spec'
import { sameImageSpec } from '../../image-spec/normalize-image-spec'
import { hasUserMessage } from '../selectors/messages'
import { CLOSED_ROUTING, currentDesignerId } from '../selectors/project'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import type { PendingBrief } from '../state/workspace-state'
import { cancelAutomaticSend } from '../updates/cancel-automatic-send'
import { addRuntimeMessage, clearErrorMessages, updateConversation } from '../updates/conversation'
import { openProject } from '../updates/open-project'
import { changeStoredDraft } from '../updates/project-draft'
import { acceptRuntime } from '../updates/query-cache'
import { EMPTY_COMPOSER, restoreInput } from '../updates/restore-input'
import { showToast } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'

export async function submitBrief(workspace: Workspace, brief: PendingBrief): Promise<void> {
  const { store, unsentWork } = workspace
  const designerId = currentDesignerId(store.getState())
  // Kept in draft form because it has three uses: storage during the request, comparison with the
  // first draft, and restoring after a failure.
  const pendingBrief = briefDraft(brief, designerId)
  // Reusing the key keeps a retry after a lost response from creating a second project.
  const stored = unsentWork.getState()
  const key = stored.briefKey || newBriefKey()
  // `firstBrief` stays the draft that the key was first sent with. If draft A fails and the user
  // sends B, the key is reused, `firstBrief` remains A and `pendingBrief` is B, which is how the
  // edit is noticed below.
  const firstBrief = stored.briefKey ? stored.firstBrief : pendingBrief
  unsentWork.setState({ brief: EMPTY_BRIEF, pendingBrief, briefKey: key, firstBrief })
  // The inner function catches its own errors, so a failed post is turned into page state while
  // the request is still tracked.
  await trackRequest(workspace, 'submitBrief', NEW_BRIEF, async () => {
    try {
      const runtime = await postBrief(
        {
          designerId,
          brief: brief.content,
          assetIds: brief.assets.map((asset) => asset.id),
          count: brief.count,
          spec: brief.spec,
          useDesignerDefaultImageSpec: brief.useDesignerDefaultImageSpec,
        },
        key,
      )
      const { id } = runtime.project
      // The key has done its work once a project came back. Left in place, it would tie the next,
      // unrelated brief to this project.
      unsentWork.setState({ pendingBrief: undefined, briefKey: '', firstBrief: undefined })
      updateConversation(workspace, id, { routing: { ...CLOSED_ROUTING, brief } })
      acceptRuntime(workspace, runtime)
      acceptBriefResult(workspace, id)
      // The drafts are compared by content, as `firstBrief` may be a different object with equal
      // values. Both come from `briefDraft`, which sets the fields in one order, so equal drafts
      // give equal strings. On a first attempt both are the same object and nothing is restored.
      const isEdited = JSON.stringify(pendingBrief) !== JSON.stringify(firstBrief)
      // Runs after `acceptBriefResult`, which may empty the composer and open the project. In the
      // other order, the restored input could be caught up in that move.
      if (isEdited) restoreUnreceivedInput(workspace, runtime.project, brief, designerId)
    } catch (error) {
      keepBriefOptions(workspace, pendingBrief)
      handleBriefFailure(workspace, pendingBrief, error)
    }
  })
}

/**
 * The service returns the first brief's project if only its response was lost. The text and the
 * files that it has not received return to the composer.
 */
function restoreUnreceivedInput(
  workspace: Workspace,
  project: Project,
  { content, assets, count, spec, useDesignerDefaultImageSpec }: PendingBrief,
  designerId: string,
): void {
  // Collects the file ids of all messages in the project; a project without messages, or a message
  // without files, adds none.
  const receivedIds = (project.messages ?? []).flatMap((message) => message.asset_ids ?? [])
  // Only what the project lacks is kept. If files a and b were sent now and the project knows a,
  // just b returns; text that is already a user message there becomes empty.
  const input = {
    composerText: hasUserMessage(project, content) ? '' : content,
    composerAssets: assets.filter(({ id }) => !receivedIds.includes(id)),
  }
  const text = '项目已按修改前的需求创建。'
  if (input.composerText || input.composerAssets.length > 0) {
    showToast(workspace, 'info', `${text}修改后的内容已放回输入框。`)
    restoreInput(workspace, project.id, input, text)
    return
  }
  // Reached when text and files need no return, so only removed files or changed options can still
  // differ. As every sent file is known to the project here, a larger `receivedIds` means that it
  // holds more than was sent now. With a first count of 4 and a resend with 2, the project still
  // has 4 and the user gets the short notice. The specification is not compared when the
  // designer's default was requested.
  const isReceived =
    receivedIds.length === assets.length &&
    project.designer_id === designerId &&
    project.target_image_count === count &&
    (useDesignerDefaultImageSpec || sameImageSpec(spec, project))
  if (!isReceived) showToast(workspace, 'info', text)
}

/** Opens the new project, unless the user has left or is about to send another brief. */
function acceptBriefResult(workspace: Workspace, projectId: string): void {
  const { store } = workspace
  const { composerText, composerAssets, shouldSendDraft } = store.getState()
  // A draft that waits for sending counts as another brief only if it has more than white space.
  // In that case the user stays on the brief page.
  const isAnotherBrief = shouldSendDraft && composerText.trim() !== ''
  if (workspace.isOpen(NEW_BRIEF) && !isAnotherBrief) {
    if (composerText || composerAssets.length > 0) {
      // What was typed in the meantime is meant for this project.
      changeStoredDraft(workspace, projectId, () => ({ composerText, composerAssets }))
      // Emptied only after the content has been stored under the project, so the typed text exists
      // in one place and is not lost between the two steps.
      store.setState(EMPTY_COMPOSER)
    }
    openProject(workspace, projectId)
    workspace.navigate(projectPath(projectId))
  }
  // Needed whether or not the project was opened: the brief's conversation is finished, and the
  // next brief must start without its rows.
  closeBriefConversation(workspace)
}

function closeBriefConversation({ store }: Workspace): void {
  // Takes the `NEW_BRIEF` entry out by destructuring and stores the rest as a new object. Without
  // such an entry the remaining conversations are simply copied.
  store.setState(({ conversations: { [NEW_BRIEF]: _, ...conversations } }) => ({ conversations }))
}

function briefDraft(brief: PendingBrief, designerId: string): BriefDraft {
  // The flag is inverted for `homeImageSpec`: a brief that uses the designer's default passes
  // false, one with its own specification passes true.
  return {
    composerText: brief.content,
    composerAssets: brief.assets,
    designerId,
    imageSpec: homeImageSpec(brief.spec, !brief.useDesignerDefaultImageSpec),
    imageCount: brief.count,
  }
}

/** Lets the home page show a failed brief with its own options, unless another one is typed there. */
function keepBriefOptions(
  { unsentWork }: Workspace,
  { designerId, imageSpec, imageCount }: BriefDraft,
): void {
  // `briefKey` and `firstBrief` are left alone on purpose, since the retry depends on them. The
  // options are taken over only while the stored draft has no text; otherwise they would overwrite
  // those of a brief being typed.
  unsentWork.setState(({ brief }) => ({
    pendingBrief: undefined,
    brief: brief.composerText ? brief : { ...brief, designerId, imageSpec, imageCount },
  }))
}

function handleBriefFailure(workspace: Workspace, brief: BriefDraft, error: unknown): void {
  const text = errorMessageText(error)
  const needsImage = error instanceof DesktopApiError && error.code === 'IMAGE_ASSET_REQUIRED'
  recheckCurrentUser(workspace.queryClient, error)
  const isOpen = workspace.isOpen(NEW_BRIEF)
  // Another draft may be waiting. The user should see what failed before it is sent.
  cancelAutomaticSend(workspace)
  // Happens before the check for an open page, so the input is given back even when the user is
  // elsewhere.
  restoreInput(workspace, NEW_BRIEF, brief, text)
  // With the brief page closed nobody would see messages in its conversation, so it is dropped and
  // no toast appears.
  if (!isOpen) {
    closeBriefConversation(workspace)
    return
  }
  updateConversation(workspace, NEW_BRIEF, { waitingMessage: undefined })
  // Earlier error rows go first, so repeated failures leave just the latest one.
  clearErrorMessages(workspace, NEW_BRIEF)
  // A missing image is something the user can supply, so the service's text is shown as
  // information. Other errors get a lead sentence in the conversation and an error toast that
  // points to it.
  if (needsImage) {
    addRuntimeMessage(workspace, NEW_BRIEF, text, 'designer_image_asset_required')
    showToast(workspace, 'info', text)
  } else {
    addRuntimeMessage(workspace, NEW_BRIEF, `我没有成功解析这次需求。${text}`, 'designer_error')
    showToast(workspace, 'error', '需求解析失败，错误信息已放到对话流。')
  }
}
