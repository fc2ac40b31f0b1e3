/*
 * Decides what the composer's content becomes, judging by the open revision first and the project
 * second. A revision is handed over whole; text without a project becomes a brief, and text within
 * one becomes an answer or a message. For the latter two the order is the same: read the input,
 * commit the image spec, show provisional messages, empty the composer, then send.
 */
import type { AnnotationSubmission } from '../../annotations/image-annotation'
import { isImageAsset } from '../../composer/attachments/attachment-kinds'
import { isRequestPending } from '../selectors/activity'
import { isProjectLoading, isRetired, selectedDesigner } from '../selectors/project'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { cancelAutomaticSend } from '../updates/cancel-automatic-send'
import {
  addRuntimeMessage,
  clearErrorMessages,
  createUserMessage,
  createWaitingMessage,
  updateConversation,
} from '../updates/conversation'
import { EMPTY_COMPOSER } from '../updates/restore-input'
import { commitImageSpec } from './image-spec'
import { sendProjectMessage } from './messages'
import { sendRevision } from './revision'
import { submitBrief } from './submit-brief'

/** Sends the composer's content as a revision, a new brief, an answer or a message. */
export async function sendComposer(
  workspace: Workspace,
  submission?: AnnotationSubmission,
): Promise<void> {
  const state = workspace.store.getState()
  // A project that is still loading can take neither a message nor a revision.
  if (isRetired(state) || isProjectLoading(state)) return
  // Comes before the check for empty text, because a revision may consist of arrows alone.
  // `sendRevision` does its own checks.
  if (state.revision) return sendRevision(workspace, state.revision, submission)
  const text = state.composerText.trim()
  // A submission whose revision is no longer open is dropped rather than sent as a message.
  if (submission || !text) return
  if (!state.runtime.project) return sendBrief(workspace, text)

  const { project } = state.runtime
  // While the project waits for a clarification, the text counts as the answer to it, which
  // changes the message's kind and the waiting text.
  const isAnswer = project.status === 'waiting_clarification'
  const assets = state.composerAssets
  const spec = commitImageSpec(workspace)
  updateConversation(workspace, project.id, {
    pendingMessage: createUserMessage(
      'desktop-user',
      isAnswer ? 'user_clarification' : 'user_message',
      text,
      assets,
    ),
    waitingMessage: createWaitingMessage(
      'desktop-designer',
      isAnswer ? '我在结合你的补充生成方向。' : '正在思考。',
    ),
  })
  // Text and assets were read above, so emptying the composer loses nothing that is still to be
  // sent.
  workspace.store.setState(EMPTY_COMPOSER)
  await sendProjectMessage(workspace, project, { text, assets, spec })
}

async function sendBrief(workspace: Workspace, text: string): Promise<void> {
  const state = workspace.store.getState()
  const assets = state.composerAssets
  // Only one brief may be pending.
  if (isRequestPending(state, 'submitBrief')) return

  clearErrorMessages(workspace, NEW_BRIEF)
  // Answers locally and submits nothing. The composer is not emptied on this path, so the user can
  // add an image and send the same text again.
  if (selectedDesigner(state)?.requires_image_asset && !assets.some(isImageAsset)) {
    updateConversation(workspace, NEW_BRIEF, {
      pendingMessage: createUserMessage(
        'desktop-user-image-required',
        'user_message',
        text,
        assets,
      ),
      waitingMessage: undefined,
    })
    const request = '请您提供必要的图片作为参考。'
    addRuntimeMessage(workspace, NEW_BRIEF, request, 'designer_image_asset_required')
    return
  }
  const spec = commitImageSpec(workspace)
  updateConversation(workspace, NEW_BRIEF, {
    pendingMessage: createUserMessage('desktop-user', 'user_message', text, assets),
    waitingMessage: createWaitingMessage('desktop-designer', '正在思考。'),
  })
  // Reached only when the brief really goes out; the early returns above leave an automatic send
  // as it is.
  cancelAutomaticSend(workspace)
  workspace.store.setState(EMPTY_COMPOSER)
  // Uses the state read at the start, so emptying the composer does not affect the image count.
  // The designer's default spec applies as long as `imageSpecTouched` is not set.
  await submitBrief(workspace, {
    content: text,
    assets,
    count: state.imageCount,
    spec,
    useDesignerDefaultImageSpec: !state.imageSpecTouched,
    routingNotes: '',
  })
}
