import type { Project } from '../../../api/records/project'
import type { ProjectDraft } from '../../composer/drafts/unsent-work'
import type { Workspace } from '../state/workspace'
import { changeStoredDraft, storedDraft } from './project-draft'

/** The manifest that the project's prompt edits are based on, even if the user has left it. */
export function promptEditBase(
  workspace: Workspace,
  projectId: string,
): ProjectDraft['promptEditBase'] {
  const isOpen = workspace.isOpen(projectId)
  return (isOpen ? workspace.store.getState() : storedDraft(workspace, projectId)).promptEditBase
}

/** Rebases prompt edits onto a manifest that this page changed, so that they do not conflict. */
export function rebasePromptEdits(workspace: Workspace, before: Project, after: Project): void {
  const base = promptEditBase(workspace, after.id)
  if (!base || base.manifestSha !== before.generation_manifest?.sha256) return
  const rebased = { promptEditBase: { manifestSha: after.generation_manifest?.sha256 } }
  if (workspace.isOpen(after.id)) workspace.store.setState(rebased)
  else changeStoredDraft(workspace, after.id, () => rebased)
}
