/*
 * Turns a press on the send button into one of several requests, chosen from the workspace state.
 * An open revision takes precedence, then a project that has loaded receives the text as a
 * message, and without one the text becomes a new brief. In the last two cases the input is read
 * and the specification committed first, then the pending rows are shown and the composer is
 * emptied, and only then does the request go out.
 */
import type { AnnotationSubmission } from '../annotations/image-annotation'
import { isImageAsset } from '../composer/attachment-kinds'
import { submitBrief } from './brief'
import { EMPTY_COMPOSER } from './composer'
import {
  addRuntimeMessage,
  changeConversation,
  clearErrorMessages,
  sentMessage,
  waitingMessage,
} from './conversation-rows'
import { sendProjectMessage } from './messages'
import { sendRevision } from './revision'
import { isUnderWay } from './select-activity'
import { chosenDesigner, isRetired } from './select-project'
import { commitImageSpec } from './specification'
import { NEW_BRIEF, type Workspace } from './workspace'

/** What a press on the send button means: a revision, a new brief, an answer or a message. */
export async function sendComposer(
  workspace: Workspace,
  submission?: AnnotationSubmission,
): Promise<void> {
  const state = workspace.store.getState()
  if (isRetired(state)) return
  // This stands before the check for empty text, so a revision is handed on even when nothing was
  // typed.
  if (state.revision) return sendRevision(workspace, state.revision, submission)
  const text = state.composerText.trim()
  if (submission || !text) return
  if (!state.runtime.project) return sendBrief(workspace, text)

  const { project } = state.runtime
  const answers = project.status === 'waiting_clarification'
  const assets = state.composerAssets
  const spec = commitImageSpec(workspace)
  changeConversation(workspace, project.id, {
    pendingMessage: sentMessage(
      'desktop-user',
      answers ? 'user_clarification' : 'user_message',
      text,
      assets,
    ),
    waitingMessage: waitingMessage(
      'desktop-designer',
      answers ? '我在结合你的补充生成方向。' : '正在思考。',
    ),
  })
  workspace.store.setState(EMPTY_COMPOSER)
  await sendProjectMessage(workspace, project, { text, assets, spec })
}

async function sendBrief(workspace: Workspace, text: string): Promise<void> {
  // This snapshot outlives the emptying of the composer: assets, count and the touched flag sent
  // below are those at the time of the press.
  const state = workspace.store.getState()
  const assets = state.composerAssets
  // A project that is still awaited can't take a message, and one brief at a time is enough.
  if (state.projectId !== NEW_BRIEF || isUnderWay(state, 'submitBrief')) return

  clearErrorMessages(workspace, NEW_BRIEF)
  // This branch returns before the composer is emptied, so the text and attachments stay there for
  // another try with an image added.
  if (chosenDesigner(state)?.requires_image_asset && !assets.some(isImageAsset)) {
    changeConversation(workspace, NEW_BRIEF, {
      pendingMessage: sentMessage('desktop-user-image-required', 'user_message', text, assets),
      waitingMessage: undefined,
    })
    const request = '请您提供必要的图片作为参考。'
    addRuntimeMessage(workspace, NEW_BRIEF, request, 'designer_image_asset_required')
    return
  }
  const spec = commitImageSpec(workspace)
  changeConversation(workspace, NEW_BRIEF, {
    pendingMessage: sentMessage('desktop-user', 'user_message', text, assets),
    waitingMessage: waitingMessage('desktop-designer', '正在思考。'),
  })
  workspace.store.setState(EMPTY_COMPOSER)
  await submitBrief(workspace, {
    content: text,
    assets,
    count: state.imageCount,
    spec,
    useDesignerDefaultImageSpec: !state.imageSpecTouched,
    routingNotes: '',
  })
}
