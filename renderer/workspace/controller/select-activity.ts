/*
 * Derives from the workspace state what the page may do at the moment: whether it is busy, may
 * send, upload or answer questions, and which hints the composer shows. Nothing is stored here;
 * each answer is computed from the requests under way, the server job, the local jobs and the
 * project's status. The checks build on each other, from `isSendingBlocked` through
 * `isComposerProcessing` to `isSendDisabled`, so a change in a lower one reaches those above it.
 */
import type { ComposerPlaceholderFlags } from '../composer/composer-placeholder'
import { hasNotedArrows } from '../revision-texts/revision-texts'
import { isServerJobActive, isWaitingForDesigner } from './select-job'
import { isLocalBusy } from './select-local-images'
import { isProjectAwaited, isRetired } from './select-project'
import type { RequestKind, WorkspaceState } from './workspace-state'

// The page stays open for other work meanwhile. Whatever needs the new specification waits for it:
// a field that is left by a press on "generate" must not lock the button under that press.
const BACKGROUND_REQUESTS: readonly RequestKind[] = [
  'patchImageSpec',
  'patchImageCount',
  'cancelWorkflowJob',
  'retryWorkflowJob',
  'runLocalJobAction',
  'downloadAllArtworks',
]

/**
 * Kinds that hold back the composer. `generateOnServer` isn't among them, though it does make the
 * page busy.
 */
const SENDING_REQUESTS: readonly RequestKind[] = [
  'submitBrief',
  'selectDesigner',
  'sendProjectMessage',
  'skipClarification',
  'reviseVariantOnServer',
  'reviseWithLocalModel',
]

/** Whether one of these requests of the shown project is under way. */
export function isUnderWay(state: WorkspaceState, ...kinds: readonly RequestKind[]): boolean {
  // Requests of other projects don't count, so work left behind in one project doesn't lock the
  // next.
  return state.requests.some(
    ({ kind, projectId }) => projectId === state.projectId && kinds.includes(kind),
  )
}

/**
 * A request counts unless its kind is listed as background, so a new kind makes the page busy by
 * default. An awaited project counts only during the fetch; after a failed one the page isn't
 * stuck.
 */
export function isBusy(state: WorkspaceState): boolean {
  return (
    (isProjectAwaited(state) && state.runtime.fetching) ||
    isServerJobActive(state) ||
    isWaitingForDesigner(state) ||
    isLocalBusy(state) ||
    state.requests.some(
      ({ kind, projectId }) => projectId === state.projectId && !BACKGROUND_REQUESTS.includes(kind),
    )
  )
}

export function isSendingBlocked(state: WorkspaceState): boolean {
  return isServerJobActive(state) || isUnderWay(state, ...SENDING_REQUESTS)
}

/**
 * An upload under way is no obstacle to another one, whereas `isSendDisabled` waits for it.
 */
export function areUploadsDisabled(state: WorkspaceState): boolean {
  return isSendingBlocked(state) || isLocalBusy(state) || state.runtime.failed || isRetired(state)
}

/** An answer or an upload is awaited. */
export function isComposerProcessing(state: WorkspaceState): boolean {
  return isSendingBlocked(state) || isUnderWay(state, 'uploadComposerFile')
}

/**
 * Blank text passes only in a revision whose arrows have notes: "  " with one noted arrow can be
 * sent, "  " without any can't.
 */
export function isSendDisabled(state: WorkspaceState): boolean {
  const blank = state.composerText.trim() === ''
  return (
    isRetired(state) ||
    state.runtime.failed ||
    isLocalBusy(state) ||
    isComposerProcessing(state) ||
    (blank && !(isRevisionMode(state) && hasNotedArrows(state.annotations)))
  )
}

/**
 * A target alone isn't enough: once the project leaves `delivered`, the mode ends even if the
 * target is still in the state.
 */
export function isRevisionMode({ runtime, revision }: WorkspaceState): boolean {
  return runtime.project?.status === 'delivered' && revision !== undefined
}

/** Whether the newest questions can be answered or skipped. */
export function isClarificationAnswerable(state: WorkspaceState): boolean {
  // The status changes only with newer runtime data, so the requests are checked too; otherwise
  // the same questions could be answered twice.
  return (
    !isRetired(state) &&
    state.runtime.project?.status === 'waiting_clarification' &&
    !isUnderWay(state, 'sendProjectMessage', 'skipClarification') &&
    !isServerJobActive(state)
  )
}

/** For `composerPlaceholder`. */
export function composerFlags(state: WorkspaceState): ComposerPlaceholderFlags {
  const { project, job } = state.runtime
  const active = isServerJobActive(state)
  const status = project?.status
  // An intake job counts as intake even when it requires the `image` capability, so `generating`
  // leaves it out.
  const inIntake = active && job?.workflow_name === 'project_intake_v2'
  // Several flags can be true together: a failed project sets both `brief` and `failed`.
  return {
    clarification: isClarificationAnswerable(state),
    generating:
      isLocalBusy(state) ||
      isUnderWay(state, 'generateOnServer', 'reviseVariantOnServer', 'reviseWithLocalModel') ||
      (active && job?.required_capability === 'image' && !inIntake),
    intake: inIntake || isUnderWay(state, 'submitBrief', 'sendProjectMessage', 'skipClarification'),
    brief: status !== 'waiting_direction' && status !== 'delivered',
    failed: status === 'failed',
    creative: status === 'waiting_direction',
    delivered: status === 'delivered',
    revision: isRevisionMode(state),
    annotated: hasNotedArrows(state.annotations),
  }
}
