import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'

/**
 * Tracks what the user chooses for an option of the project, also after leaving and returning. The
 * returned function ends the tracking and returns the last choice.
 */
export function trackChoice<Choice>(
  { store }: Workspace,
  projectId: string,
  initial: Choice,
  select: (state: WorkspaceState) => Choice,
): () => Choice {
  let latest = initial
  const unsubscribe = store.subscribe((state, previous) => {
    const { appliedProject } = state
    // A saved option, which is no choice, changes together with its project.
    if (appliedProject?.id !== projectId || appliedProject !== previous.appliedProject) return
    if (select(state) !== select(previous)) latest = select(state)
  })
  return () => {
    unsubscribe()
    return latest
  }
}
