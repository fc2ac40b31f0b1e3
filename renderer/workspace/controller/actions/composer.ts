/*
 * Applies the user's edits to the composer: its text, its attachments and its model. Changes to
 * the text or the attachments also call `holdEditedDraft`, while a change of model does not. An
 * upload remembers the project it began in, so its result can still reach that project's draft
 * after the user has moved on.
 */
import { isRevisionSource } from '../../composer/attachments/attachment-kinds'
import { uploadAttachment } from '../../composer/attachments/upload-attachment'
import type { ComposerDraft } from '../../composer/drafts/unsent-work'
import { type ModelChoice, saveModelChoice } from '../../composer/models/model-choice'
import type { Workspace } from '../state/workspace'
import { holdEditedDraft } from '../updates/cancel-automatic-send'
import { changeStoredDraft } from '../updates/project-draft'
import { markAssetsStale } from '../updates/query-cache'
import { withoutRevision } from '../updates/revision-source'
import { showError } from '../updates/toasts'
import { trackRequest } from '../updates/track-request'
import { lowerUnsupportedTier } from './image-spec'

export function editComposerText(workspace: Workspace, composerText: string): void {
  workspace.store.setState({ composerText })
  holdEditedDraft(workspace)
}

export async function uploadComposerFile(workspace: Workspace, file: File): Promise<void> {
  const { store } = workspace
  const { projectId } = store.getState()
  holdEditedDraft(workspace)
  await trackRequest(workspace, 'uploadComposerFile', projectId, async () => {
    try {
      const asset = await uploadAttachment(file, projectId)
      // Written as a function of the draft, so that it fits both the live store and a stored
      // draft. It appends to the list as it is at that moment, so two uploads running side by side
      // both keep their asset.
      const attach = ({ composerAssets }: ComposerDraft) => ({
        composerAssets: [...composerAssets, asset],
      })
      if (workspace.isOpen(projectId)) store.setState(attach)
      else changeStoredDraft(workspace, projectId, attach)
      if (projectId) markAssetsStale(workspace, projectId)
    } catch (error) {
      showError(workspace, error)
      // The error has been shown already. It is thrown again so that the caller doesn't take the
      // upload for a success.
      throw error
    }
  })
}

/** Removing the image being revised ends the revision. */
export function removeComposerAsset(workspace: Workspace, id: string): void {
  holdEditedDraft(workspace)
  workspace.store.setState((state) => {
    // An unknown id finds nothing, and the filter below then keeps every asset.
    const removed = state.composerAssets.find((asset) => asset.id === id)
    if (removed && isRevisionSource(removed)) return withoutRevision(state)
    return { composerAssets: state.composerAssets.filter((asset) => asset !== removed) }
  })
}

/** Lowers the resolution, and says so, if the model does not support it. */
export function chooseModel(workspace: Workspace, choice: ModelChoice): void {
  workspace.store.setState({ modelChoice: choice })
  saveModelChoice(choice)
  // `lowerUnsupportedTier` gets only the workspace, so the new choice has to be in the store
  // before this call.
  if (lowerUnsupportedTier(workspace)) workspace.store.setState({ unsupported4kNotice: true })
}
