import { type AgentDraft, clearAgentDraft, readAgentDraft } from '../../composer/drafts/agent-draft'
import { clearRecoveryState, readStoredRecoveryState } from '../../composer/drafts/stored-recovery'
import type { BriefDraft } from '../../composer/drafts/unsent-work'
import { briefImageSpec } from '../../image-spec/home-image-spec'
import { DEFAULT_IMAGE_SPEC } from '../../image-spec/normalize-image-spec'
import { isRequestPending } from '../selectors/activity'
import { imageCountState, imageSpecState } from '../state/image-spec-state'
import { EMPTY_PROJECT_STATE } from '../state/initial-state'
import { queryParameter } from '../state/query-parameter'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { NO_PENDING_MESSAGES, withConversation } from './conversation'
import { storedDraft } from './project-draft'

/** Opens the path's project. A path without a project id opens a new brief. */
export function openPath(workspace: Workspace, path: string): void {
  const projectId = queryParameter(path, 'project_id')
  openProject(workspace, projectId)
  if (projectId === NEW_BRIEF) openBrief(workspace, path)
  restoreStateFromUpdate(workspace, path)
}

export function openProject(workspace: Workspace, projectId: string): void {
  workspace.store.setState({
    ...EMPTY_PROJECT_STATE,
    ...storedDraft(workspace, projectId),
    projectId,
    toast: undefined,
  })
}

/** Closes the messages that the user has seen. Those that arrive later stay until the next visit. */
export function leaveProject({ store }: Workspace): void {
  store.setState((state) => {
    // The text of a brief that was not sent is back in the composer.
    const isBriefUnsent = state.projectId === NEW_BRIEF && !isRequestPending(state, 'submitBrief')
    return {
      ...withConversation(state, state.projectId, {
        runtimeMessages: [],
        insufficientCredits: false,
        ...(isBriefUnsent && NO_PENDING_MESSAGES),
      }),
      toast: undefined,
    }
  })
}

/** Starts a brief with the draft that the home page has submitted, or else with the unsent one. */
function openBrief({ store, unsentWork }: Workspace, path: string): void {
  const { brief, pendingBrief, firstBrief } = unsentWork.getState()
  const draft = readUnchangedDraft(brief)
  const imageSpec = draft ? draft.imageSpec : briefImageSpec(brief.imageSpec)
  store.setState({
    ...(draft &&
      !brief.composerText && { composerText: draft.brief, composerAssets: draft.assets ?? [] }),
    designerId: draft?.designerId || queryParameter(path, 'designer_id') || brief.designerId,
    ...imageSpecState(imageSpec ?? DEFAULT_IMAGE_SPEC),
    imageSpecTouched: Boolean(imageSpec),
    imageSpecProjectId: NEW_BRIEF,
    ...imageCountState((draft ? draft.targetImageCount : brief.imageCount) ?? 'auto'),
    shouldSendDraft: Boolean(draft?.brief.trim()),
  })
  // The draft is cleared once the user edits it, but its designer stays.
  if (draft?.designerId) {
    const { designerId } = draft
    unsentWork.setState((work) => ({ brief: { ...work.brief, designerId } }))
  }
  // For another brief with the same idempotency key, the service would return the first project. An
  // extended brief keeps its key, because the service may have received the shorter text.
  const content = (brief.composerText || draft?.brief || '').trim()
  const isFirstBrief = firstBrief && content.startsWith(firstBrief.composerText)
  if (!pendingBrief && !isFirstBrief) unsentWork.setState({ briefKey: '' })
}

/** The home page's draft, unless the unsent brief has a different text by now. */
function readUnchangedDraft({ composerText }: BriefDraft): AgentDraft | undefined {
  const draft = readAgentDraft()
  if (!composerText || composerText.trim() === draft?.brief) return draft
  clearAgentDraft()
  return undefined
}

function restoreStateFromUpdate({ store }: Workspace, path: string): void {
  const recovery = readStoredRecoveryState(path)
  if (!recovery) return
  clearRecoveryState()
  store.setState(({ composerText, composerAssets, designerId }) => ({
    composerText: composerText || recovery.brief,
    composerAssets: composerAssets.length > 0 ? composerAssets : recovery.assets,
    designerId: recovery.designerId ?? designerId,
    ...imageSpecState(recovery.imageSpec),
    imageSpecTouched: true,
    ...imageCountState(recovery.targetImageCount),
    shouldSendDraft: false,
    restored: true,
  }))
}
