import { errorMessageText } from '../../../api/client/error-message-text'
import { isInsufficientCredits } from '../../conversation/is-insufficient-credits'
import type { Workspace } from '../state/workspace'
import { addErrorMessage, updateConversation } from './conversation'
import { refetchRuntime } from './query-cache'

/** Shows the error in the conversation. Insufficient credits get a row with a recharge button. */
export function showServerError(
  workspace: Workspace,
  projectId: string,
  error: unknown,
  prefix = '',
): void {
  if (isInsufficientCredits(error)) {
    updateConversation(workspace, projectId, { insufficientCredits: true })
  } else {
    addErrorMessage(workspace, projectId, prefix + errorMessageText(error))
  }
  void refetchRuntime(workspace, projectId)
}
