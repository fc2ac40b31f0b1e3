/*
 * Puts messages into the workspace's toast, which shows on the page or elsewhere. Errors are first
 * used to recheck the current user, then shown as text after the prefix.
 */
import { errorMessageText } from '../../../api/client/error-message-text'
import { recheckCurrentUser } from '../../../api/queries/current-user'
import type { Workspace } from '../state/workspace'
import type { WorkspaceToast } from '../state/workspace-state'

export function showToast(
  workspace: Workspace,
  kind: WorkspaceToast['kind'],
  message: string,
): void {
  workspace.showToast({ kind, message })
}

export function showError(workspace: Workspace, error: unknown, prefix = ''): void {
  recheckCurrentUser(workspace.queryClient, error)
  showToast(workspace, 'error', prefix + errorMessageText(error))
}
