/*
 * Manages what the composer holds: files, returned input and the chosen model. Uploads and failed
 * requests can finish after the user has moved to another project, so these functions compare the
 * project id they started with against the one on display before touching the composer. Input for
 * a project that is not shown is parked in its conversation instead.
 */
import { isRevisionSource } from '../composer/attachment-kinds'
import { type ModelChoice, saveModelChoice } from '../composer/model-choice'
import { uploadAttachment } from '../composer/upload-attachment'
import { markAssetsStale } from './answers'
import { withConversation } from './conversation-rows'
import { joinTexts } from './join-texts'
import { showFailure } from './notices'
import { whileUnderWay } from './requests'
import { withoutRevision } from './revision-source'
import type { Workspace } from './workspace'
import type { SentInput, WorkspaceState } from './workspace-state'

/** Once what it held is on its way; what the user types from now on stays. */
export const EMPTY_COMPOSER: Pick<WorkspaceState, 'composerText' | 'composerAssets'> = {
  composerText: '',
  composerAssets: [],
}

/** Gives back what a failed request carried; another project's waits until that project shows. */
export function returnInput({ store }: Workspace, projectId: string, input: SentInput): void {
  // The comparison is made inside the update, against the state at that moment.
  store.setState((state) =>
    state.projectId === projectId
      ? withReturnedInput(state, input)
      : withConversation(state, projectId, { returned: input }),
  )
}

/**
 * Returned text comes before what was typed since. Without a revision in the input, the current
 * revision and annotations stay as they are; with one, both are replaced, and missing annotations
 * become an empty list.
 */
export function withReturnedInput(
  state: Pick<WorkspaceState, 'composerText' | 'composerAssets'>,
  { text, assets, revision, annotations = [] }: SentInput,
): Partial<WorkspaceState> {
  // Avoids showing a file twice. If a and b were sent and the composer now has b and c, only c
  // counts as added and the result is a, b, c.
  const added = state.composerAssets.filter(({ id }) => !assets.some((asset) => asset.id === id))
  return {
    composerText: joinTexts(text, state.composerText),
    composerAssets: [...assets, ...added],
    ...(revision && { revision, annotations }),
  }
}

export async function uploadComposerFile(workspace: Workspace, file: File): Promise<void> {
  const { store } = workspace
  const { projectId } = store.getState()
  await whileUnderWay(workspace, 'uploadComposerFile', projectId, async () => {
    try {
      const asset = await uploadAttachment(file, projectId)
      // The file is added only if its project is still shown. Returning the same state leaves the
      // composer of another project untouched.
      store.setState((state) =>
        state.projectId === projectId
          ? { composerAssets: [...state.composerAssets, asset] }
          : state,
      )
      // The project's file list is outdated even if the user has left it; without a project id
      // there is no such list.
      if (projectId) markAssetsStale(workspace, projectId)
    } catch (error) {
      showFailure(workspace, error)
      // Thrown again after being shown, so that the caller also learns of the failure.
      throw error
    }
  })
}

/** Without the picture under revision there is nothing left to revise. */
export function removeComposerAsset({ store }: Workspace, id: string): void {
  store.setState((state) => {
    const removed = state.composerAssets.find((asset) => asset.id === id)
    if (removed && isRevisionSource(removed)) return withoutRevision(state)
    // An unknown id leaves `removed` undefined, and the filter then keeps every file.
    return { composerAssets: state.composerAssets.filter((asset) => asset !== removed) }
  })
}

export function chooseModel({ store }: Workspace, choice: ModelChoice): void {
  // Takes effect on the page first and is then saved.
  store.setState({ modelChoice: choice })
  saveModelChoice(choice)
}
