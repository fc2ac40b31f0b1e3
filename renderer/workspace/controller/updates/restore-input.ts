import { runtimeKey } from '../../../api/queries/query-keys'
import type { WorkflowRuntime } from '../../../api/records/workflow-runtime'
import type { ComposerDraft, ProjectDraft } from '../../composer/drafts/unsent-work'
import { NEW_BRIEF, type Workspace } from '../state/workspace'
import type { SentInput } from '../state/workspace-state'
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

function withRestoredInput(
  draft: ComposerDraft,
  { text, assets, revision, annotations = [] }: SentInput,
): Partial<ProjectDraft> {
  const added = draft.composerAssets.filter(({ id }) => !assets.some((asset) => asset.id === id))
  return {
    composerText: joinTexts(text, draft.composerText),
    composerAssets: [...assets, ...added],
    ...(revision && { revision, annotations }),
  }
}

/** Restored text goes before whatever was typed while the request was pending. */
export function joinTexts(returned: string, typed: string): string {
  return [returned, typed].filter((text) => text.trim() !== '').join('\n')
}
