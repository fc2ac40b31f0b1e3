import type { LocalImageJob } from '../../../../contract/local-images'
import { isConnectionFailure } from '../../../api/client/is-connection-failure'
import { runtimeKey } from '../../../api/queries/query-keys'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import {
  type ComposerDraft,
  type PendingInput,
  type SentInput,
  withoutRestoredInput,
  withRestoredInput,
} from '../../composer/drafts/unsent-work'
import { isRequestPending, SENDING_REQUESTS } from '../selectors/activity'
import { isServerJobActive } from '../selectors/job'
import { isRunning } from '../selectors/local-images'
import { hasUserMessage } from '../selectors/messages'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { clearErrorMessages, updateConversation } from './conversation'
import { changeStoredDraft } from './project-draft'
import { showToast } from './toasts'

/** As long as a page waits for a response. */
const SENDING_TIMEOUT_MS = 60_000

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

/**
 * Sends the open project's input. It stays stored until the response, in case the page closes, and
 * after a connection failure until the next runtime tells whether the service has received it.
 */
export async function sendInput<Result>(
  { store, unsentWork }: Workspace,
  input: PendingInput,
  send: () => Promise<Result>,
): Promise<Result> {
  const { projectId, runtime } = store.getState()
  const messageId = runtime.project?.messages?.at(-1)?.id
  const pending: PendingInput = { ...input, messageId, jobId: runtime.job?.id }
  // A page that has just opened may not know yet what became of an earlier page's input.
  const earlier = unsentWork.getState().pending[projectId]
  if (earlier && !earlier.isRestored) store.setState((state) => withRestoredInput(state, earlier))
  storePendingInput(unsentWork, projectId, { ...pending, sentAt: Date.now() })
  try {
    const result = await send()
    removePendingInput(unsentWork, projectId)
    return result
  } catch (error) {
    // A local job can still succeed when it is retried.
    if (input.localJobsSince || isConnectionFailure(error)) {
      storePendingInput(unsentWork, projectId, { ...pending, isRestored: true })
    } else if (earlier?.isRestored) {
      // The service may reject this attempt because it has received the earlier one.
      storePendingInput(unsentWork, projectId, earlier)
    } else {
      removePendingInput(unsentWork, projectId)
    }
    throw error
  }
}

/** Whether the host may still be sending the open project's input for a page that has closed. */
export function mayBeSending({ store, unsentWork }: Workspace): boolean {
  const state = store.getState()
  const { sentAt, localJobsSince } = unsentWork.getState().pending[state.projectId] ?? {}
  if (!sentAt || localJobsSince || isRequestPending(state, ...SENDING_REQUESTS)) return false
  // The clock may have been set back.
  return Math.abs(Date.now() - sentAt) < SENDING_TIMEOUT_MS
}

/**
 * Settles input whose response was lost: if the service has not received it, it returns to the
 * composer; otherwise a copy that was already restored is removed, with the error. After a reload, the
 * service may receive it only once it is back in the composer.
 */
export function settlePendingInput(workspace: Workspace): void {
  const { store, queryClient, unsentWork } = workspace
  const state = store.getState()
  const { project, job, fetching, failed } = state.runtime
  const input = project && unsentWork.getState().pending[project.id]
  if (!input || input.localJobsSince) return
  if (fetching || failed || isRequestPending(state, ...SENDING_REQUESTS)) return
  // A project that opens again first shows the runtime from before the request.
  if (queryClient.getQueryState(runtimeKey(project.id))?.isInvalidated) return
  // Any other new job says nothing: the user may have gone on without this input.
  const isReceived = input.revision
    ? job?.workflow_name === 'revision_v2' && job.id !== input.jobId
    : hasUserMessage(project, input.composerText, input.messageId)
  if (!isReceived && isServerJobActive(state)) return
  if (isReceived || !mayBeSending(workspace)) removePendingInput(unsentWork, project.id)
  else if (!input.isRestored) {
    storePendingInput(unsentWork, project.id, { ...input, isRestored: true })
  }
  if (!isReceived && !input.isRestored) {
    store.setState((current) => withRestoredInput(current, input))
  }
  if (isReceived && input.isRestored) discardRestoredInput(workspace, input)
}

/**
 * Settles a revision by an own model. Its job runs on without the page, so the input of an earlier
 * page returns to the composer only if the job fails or was never submitted. Input that is back in
 * the composer is removed once a retry of the job has succeeded.
 */
export function settleLocalRevision(workspace: Workspace, jobs: readonly LocalImageJob[]): void {
  const { store, unsentWork } = workspace
  const state = store.getState()
  const input = unsentWork.getState().pending[state.projectId]
  const { localJobsSince } = input ?? {}
  if (!input || !localJobsSince || isRequestPending(state, 'reviseWithLocalModel')) return
  const sent = jobs.filter(
    ({ kind, createdAt }) => kind === 'revision' && Date.parse(createdAt) >= localJobsSince,
  )
  if (sent.some(isRunning)) return
  if (sent.some(({ status }) => status === 'succeeded')) {
    removePendingInput(unsentWork, state.projectId)
    if (input.isRestored) discardRestoredInput(workspace, input)
  } else if (!input.isRestored) {
    storePendingInput(unsentWork, state.projectId, { ...input, isRestored: true })
    store.setState((current) => withRestoredInput(current, input))
  }
}

/** Removes the restored input, and the error, from the open project. */
function discardRestoredInput(workspace: Workspace, input: SentInput): void {
  const { store } = workspace
  const { projectId } = store.getState()
  store.setState((current) => ({ ...withoutRestoredInput(current, input), toast: undefined }))
  updateConversation(workspace, projectId, { revisionError: '' })
  clearErrorMessages(workspace, projectId)
}

function storePendingInput(
  unsentWork: Workspace['unsentWork'],
  projectId: string,
  input: PendingInput,
): void {
  unsentWork.setState(({ pending }) => ({ pending: { ...pending, [projectId]: input } }))
}

function removePendingInput(unsentWork: Workspace['unsentWork'], projectId: string): void {
  unsentWork.setState(({ pending: { [projectId]: _, ...pending } }) => ({ pending }))
}
