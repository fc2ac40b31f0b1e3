/*
 * Puts a single notice into the store, where a new one replaces the last, and turns a caught error
 * into such a notice with an optional prefix.
 */
import { errorMessageText } from '../../api/client/error-message-text'
import type { Workspace } from './workspace'
import type { WorkspaceNotice } from './workspace-state'

export function showNotice(
  { store }: Workspace,
  kind: WorkspaceNotice['kind'],
  message: string,
): void {
  store.setState({ notice: { kind, message } })
}

export function showFailure(workspace: Workspace, error: unknown, prefix = ''): void {
  showNotice(workspace, 'error', prefix + errorMessageText(error))
}
