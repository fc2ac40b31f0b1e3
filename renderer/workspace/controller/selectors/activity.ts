/*
 * Answers what the user can do in the open project, computed anew from the state on every call.
 * Three sources are combined: requests this page has sent, the job on the server, and images being
 * made on this machine. `isBusy` is the broad answer for the page, while `isSendingBlocked` is the
 * narrower one on which the composer's and the upload checks rest. `composerFlags` turns the same
 * facts into hints for the placeholder text.
 */
import type { ComposerPlaceholderFlags } from '../../composer/composer-placeholder'
import { hasNotedArrows } from '../../revision-texts/revision-texts'
import type { RequestKind, WorkspaceState } from '../state/workspace-state'
import { isServerJobActive, isWaitingForDesigner } from './job'
import { isLocalBusy } from './local-images'
import { isProjectLoading, isRetired } from './project'

// These requests do not make the page busy. In particular, clicking "generate" blurs a size field,
// whose save must not disable the button mid-click; actions that need the new spec wait for it.
const BACKGROUND_REQUESTS: readonly RequestKind[] = [
  'patchImageSpec',
  'patchImageCount',
  'cancelWorkflowJob',
  'retryWorkflowJob',
  'runLocalJobAction',
  'downloadAllArtworks',
  'repeatGenerationReport',
]

/**
 * Each of these hands something of the user's to a designer or model, and the composer stays
 * blocked until it ends. Uploads are handled apart, in `isComposerProcessing`.
 */
export const SENDING_REQUESTS: readonly RequestKind[] = [
  'submitBrief',
  'selectDesigner',
  'sendProjectMessage',
  'skipClarification',
  'reviseVariantOnServer',
  'reviseWithLocalModel',
]

/** Whether the open project has a pending request of one of these kinds. */
export function isRequestPending(state: WorkspaceState, ...kinds: readonly RequestKind[]): boolean {
  // With no kinds given the result is false. A request of a project that is no longer open is
  // passed over, but counts again when the user returns before it ends.
  return state.requests.some(
    ({ kind, projectId }) => projectId === state.projectId && kinds.includes(kind),
  )
}

/**
 * Unlisted kinds count as busy, so a kind that should run quietly has to be added to
 * `BACKGROUND_REQUESTS`. A missing project makes the page busy only while it is being fetched.
 */
export function isBusy(state: WorkspaceState): boolean {
  return (
    (isProjectLoading(state) && state.runtime.fetching) ||
    isServerJobActive(state) ||
    isWaitingForDesigner(state) ||
    isLocalBusy(state) ||
    state.requests.some(
      ({ kind, projectId }) => projectId === state.projectId && !BACKGROUND_REQUESTS.includes(kind),
    )
  )
}

export function isSendingBlocked(state: WorkspaceState): boolean {
  return isServerJobActive(state) || isRequestPending(state, ...SENDING_REQUESTS)
}

/**
 * Leaves out `uploadComposerFile`, so a second file can be added while the first is still on its
 * way.
 */
export function areUploadsDisabled(state: WorkspaceState): boolean {
  return isSendingBlocked(state) || isLocalBusy(state) || state.runtime.failed || isRetired(state)
}

/** A response or an upload is pending. */
export function isComposerProcessing(state: WorkspaceState): boolean {
  return isSendingBlocked(state) || isRequestPending(state, 'uploadComposerFile')
}

/**
 * Text may be missing only where noted arrows say what to change, and only in revision mode.
 * Arrows without the mode, or the mode without notes, leave a blank composer disabled.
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
 * Both parts are needed: a delivered project without a target takes ordinary messages, and a
 * target counts for nothing under another status.
 */
export function isRevisionMode({ runtime, revision }: WorkspaceState): boolean {
  return runtime.project?.status === 'delivered' && revision !== undefined
}

/** Whether the latest questions can be answered or skipped. */
export function isClarificationAnswerable(state: WorkspaceState): boolean {
  // Between sending an answer and receiving the new status, the project still reads
  // `waiting_clarification`; the pending requests close that gap.
  return (
    !isRetired(state) &&
    state.runtime.project?.status === 'waiting_clarification' &&
    !isRequestPending(state, 'sendProjectMessage', 'skipClarification') &&
    !isServerJobActive(state)
  )
}

/** The input of `composerPlaceholder`. */
export function composerFlags(state: WorkspaceState): ComposerPlaceholderFlags {
  const { project, job } = state.runtime
  const active = isServerJobActive(state)
  const status = project?.status
  // Looks at the name only while the job is active, so a finished intake no longer sets `intake`.
  // It also keeps an intake job that needs `image` from counting as `generating`.
  const inIntake = active && job?.workflow_name === 'project_intake_v2'
  // The flags don't exclude each other: a revision under way on a delivered project can set
  // `generating`, `delivered` and `revision` at once.
  return {
    retired: isRetired(state),
    clarification: isClarificationAnswerable(state),
    generating:
      isLocalBusy(state) ||
      isRequestPending(
        state,
        'generateOnServer',
        'reviseVariantOnServer',
        'reviseWithLocalModel',
      ) ||
      (active && job?.required_capability === 'image' && !inIntake),
    intake:
      inIntake || isRequestPending(state, 'submitBrief', 'sendProjectMessage', 'skipClarification'),
    brief: status !== 'waiting_direction' && status !== 'delivered',
    failed: status === 'failed',
    creative: status === 'waiting_direction',
    delivered: status === 'delivered',
    revision: isRevisionMode(state),
    annotated: hasNotedArrows(state.annotations),
  }
}
