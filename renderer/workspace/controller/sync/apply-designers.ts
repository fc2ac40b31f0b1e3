/*
 * Stores the loaded designers, gives a new brief its designer and default image spec, and then
 * sends the home page's draft if one is waiting. The designers must be in the store before the
 * draft is tried, since `sendPendingDraft` reads them from there.
 */
import type { Designer } from '../../../api/records/designer'
import { readAgentDraft } from '../../composer/drafts/agent-draft'
import { designerDefaultImageSpec } from '../../image-spec/normalize-image-spec'
import { sendComposer } from '../actions/send-composer'
import { isRequestPending } from '../selectors/activity'
import { selectedDesigner } from '../selectors/project'
import { imageSpecState } from '../state/image-spec-state'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import { cancelAutomaticSend } from '../updates/cancel-automatic-send'

/** A new brief uses its designer's default image spec until the user picks one. */
export function applyDesigners(workspace: Workspace, designers: readonly Designer[]): void {
  const { store } = workspace
  const state = store.getState()
  // The new list is merged in here because the store does not hold it yet.
  const designer = selectedDesigner({ ...state, designers })
  const usesDesignerDefaults = state.projectId === NEW_BRIEF && !state.imageSpecTouched
  store.setState({
    designers,
    designerId: state.designerId || (designer?.id ?? ''),
    ...(designer && usesDesignerDefaults && imageSpecState(designerDefaultImageSpec(designer))),
  })
  if (designer?.id) sendPendingDraft(workspace)
}

/** Sends the home page's draft once the designers have loaded. */
export function sendPendingDraft(workspace: Workspace): void {
  const state = workspace.store.getState()
  if (!state.shouldSendDraft || state.designers.length === 0) return
  // Neither early return cancels the automatic send, so a later call can still send the draft.
  if (state.projectId !== NEW_BRIEF || isRequestPending(state, 'submitBrief')) return
  // Read before the cancellation, so that the cancellation cannot affect the answer.
  const isUnchanged = readAgentDraft() !== undefined
  cancelAutomaticSend(workspace)
  if (isUnchanged) void sendComposer(workspace)
}
