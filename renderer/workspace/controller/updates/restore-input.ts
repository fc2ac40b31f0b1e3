import type { Workspace } from '../state/workspace'
import type { SentInput, WorkspaceState } from '../state/workspace-state'
import { withConversation } from './conversation'

/** The composer is cleared on send, not on success, so that text typed in between is kept. */
export const EMPTY_COMPOSER: Pick<WorkspaceState, 'composerText' | 'composerAssets'> = {
  composerText: '',
  composerAssets: [],
}

/**
 * Puts a failed request's input back in the composer, or saves it until its project is reopened.
 */
export function restoreInput({ store }: Workspace, projectId: string, input: SentInput): void {
  store.setState((state) =>
    state.projectId === projectId
      ? withRestoredInput(state, input)
      : withConversation(state, projectId, { inputToRestore: input }),
  )
}

export function withRestoredInput(
  state: Pick<WorkspaceState, 'composerText' | 'composerAssets'>,
  { text, assets, revision, annotations = [] }: SentInput,
): Partial<WorkspaceState> {
  const added = state.composerAssets.filter(({ id }) => !assets.some((asset) => asset.id === id))
  return {
    composerText: joinTexts(text, state.composerText),
    composerAssets: [...assets, ...added],
    ...(revision && { revision, annotations }),
  }
}

/** Restored text goes before whatever was typed while the request was pending. */
export function joinTexts(returned: string, typed: string): string {
  return [returned, typed].filter((text) => text.trim() !== '').join('\n')
}
