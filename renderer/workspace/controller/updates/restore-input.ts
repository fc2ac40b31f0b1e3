import { runtimeKey } from '../../../api/queries/query-keys'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import {
  type ComposerDraft,
  type PendingInput,
  type SentInput,
  withRestoredInput,
} from '../../composer/drafts/unsent-work'
import { isSendingBlocked } from '../selectors/activity'
import { hasUserMessage } from '../selectors/messages'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { changeStoredDraft } from './project-draft'
import { showToast } from './toasts'

/** The composer is cleared on send, not on success, so that text typed in between is kept. */
export const EMPTY_COMPOSER: ComposerDraft = { composerText: '', composerAssets: [] }

/**
 * Puts a failed request's input back in the composer. If the user is elsewhere, a toast says where
 * the input is.
 */
export function restoreInput(
  workspace: Workspace,
  projectId: string,
  input: SentInput,
  error: string,
): void {
  if (workspace.isOpen(projectId)) {
    workspace.store.setState((state) => withRestoredInput(state, input))
    return
  }
  changeStoredDraft(workspace, projectId, (draft) => withRestoredInput(draft, input))
  showToast(workspace, 'error', `${error}内容已放回${composerName(workspace, projectId)}。`)
}

function composerName({ queryClient }: Workspace, projectId: string): string {
  if (projectId === NEW_BRIEF) return '“新建项目”'
  const project = queryClient.getQueryData<WorkflowRuntime>(runtimeKey(projectId))?.project
  return `项目“${project?.name || project?.brief_summary || '未命名项目'}”`
}

/** Sends the open project's input. It stays stored until the response, in case the page closes. */
export async function sendInput<Result>(
  { store, unsentWork }: Workspace,
  input: SentInput,
  send: () => Promise<Result>,
): Promise<Result> {
  const { projectId, runtime } = store.getState()
  const messageId = runtime.project?.messages?.at(-1)?.id
  const pending: PendingInput = { ...input, messageId, jobId: runtime.job?.id }
  unsentWork.setState((work) => ({ pending: { ...work.pending, [projectId]: pending } }))
  try {
    return await send()
  } finally {
    removePendingInput(unsentWork, projectId)
  }
}

/** Restores input whose response an earlier page did not get, unless the service has received it. */
export function restoreInterruptedInput({ store, unsentWork }: Workspace): void {
  const state = store.getState()
  const { project, job } = state.runtime
  const input = project && unsentWork.getState().pending[project.id]
  if (!input || isSendingBlocked(state)) return
  removePendingInput(unsentWork, project.id)
  const isReceived =
    job?.id !== input.jobId || hasUserMessage(project, input.composerText, input.messageId)
  if (!isReceived) store.setState((current) => withRestoredInput(current, input))
}

function removePendingInput(unsentWork: Workspace['unsentWork'], projectId: string): void {
  unsentWork.setState(({ pending: { [projectId]: _, ...pending } }) => ({ pending }))
}
