import type { Project } from '../../../api/records/project'
import { initialPromptDrafts } from '../selectors/prompts'
import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'

/** Takes the project's prompts, keeping the drafts that the user has edited. */
export function promptsFromProject(
  { appliedProject, promptDrafts, promptEditBase }: WorkspaceState,
  project: Project,
): Pick<WorkspaceState, 'promptDrafts' | 'promptEditBase'> {
  const before = editedPrompts(promptDrafts, appliedProject)
  const edited = editedPrompts(before, project)
  return {
    promptDrafts: { ...initialPromptDrafts(project), ...edited },
    promptEditBase: Object.keys(edited).length > 0 ? promptEditBase : undefined,
  }
}

/** The drafts that differ from the project's saved prompts. */
export function editedPrompts(
  drafts: WorkspaceState['promptDrafts'],
  project: Project | undefined,
): Record<string, string> {
  const stored = initialPromptDrafts(project)
  return Object.fromEntries(
    Object.entries(drafts).filter(([key, text]) => text.trim() !== stored[key]?.trim()),
  )
}

/** Resets the saved prompts' drafts to the project's values and keeps other edits. */
export function markPromptsSaved(
  { store }: Workspace,
  project: Project,
  savedKeys: readonly string[],
): void {
  const { projectId, promptDrafts } = store.getState()
  if (project.id !== projectId) return
  const stored = initialPromptDrafts(project)
  const saved = Object.fromEntries(savedKeys.map((key) => [key, stored[key] ?? '']))
  const edited = editedPrompts({ ...promptDrafts, ...saved }, project)
  const manifestSha = project.generation_manifest?.sha256
  store.setState({
    promptDrafts: { ...stored, ...edited },
    promptEditBase: Object.keys(edited).length > 0 ? { manifestSha } : undefined,
  })
}
