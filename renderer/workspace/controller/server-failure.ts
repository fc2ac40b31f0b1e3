import { errorMessageText } from '../../api/client/error-message-text'
import { isInsufficientCredits } from '../conversation/is-insufficient-credits'
import { refetchRuntime } from './answers'
import { addErrorMessage, changeConversation } from './conversation-rows'
import type { Workspace } from './workspace'

/** Missing credits have a row of their own, with the way to more of them. */
export function showServerFailure(
  workspace: Workspace,
  projectId: string,
  error: unknown,
  prefix = '',
): void {
  if (isInsufficientCredits(error)) {
    changeConversation(workspace, projectId, { insufficientCredits: true })
  } else {
    addErrorMessage(workspace, projectId, prefix + errorMessageText(error))
  }
  void refetchRuntime(workspace, projectId)
}
