/*
 * Takes in a newly loaded designer list and settles what depended on it: the selected designer,
 * the default image specification and a draft that could not be sent yet.
 */
import type { Designer } from '../../api/records/designer'
import { clearAgentDraft } from '../composer/agent-draft'
import { designerDefaultImageSpec } from '../image-spec/normalize-image-spec'
import { chosenDesigner } from './select-project'
import { sendComposer } from './send-composer'
import { shownImageSpec } from './specification'
import { NEW_BRIEF, type Workspace } from './workspace'

/** A new brief takes the specification that its designer is used to, until the user chooses one. */
export function showDesigners(workspace: Workspace, designers: readonly Designer[]): void {
  const { store } = workspace
  const state = store.getState()
  const designer = chosenDesigner({ ...state, designers })
  const follows = state.projectId === NEW_BRIEF && !state.imageSpecTouched
  // A designer already selected is kept; otherwise the one found in the new list is used. The
  // specification changes only for a new brief that the user has not adjusted.
  store.setState({
    designers,
    designerId: state.designerId || (designer?.id ?? ''),
    ...(designer && follows && shownImageSpec(designerDefaultImageSpec(designer))),
  })
  // Comes after the store update, so the draft is sent with the designer in place.
  if (designer?.id) sendWaitingDraft(workspace)
}

function sendWaitingDraft(workspace: Workspace): void {
  const { draftWaits, projectId } = workspace.store.getState()
  if (!draftWaits || projectId !== NEW_BRIEF) return
  // Lowered before sending; otherwise the next list to arrive would send the draft again.
  workspace.store.setState({ draftWaits: false })
  clearAgentDraft()
  void sendComposer(workspace)
}
