import type { Workspace } from '../state/workspace'
import type { WorkspaceState } from '../state/workspace-state'

/**
 * Tracks an option of the project until the user leaves it. The returned function ends the tracking
 * and returns the last choice.
 */
export function trackChoice<Choice>(
  { store }: Workspace,
  projectId: string,
  initial: Choice,
  select: (state: WorkspaceState) => Choice,
): () => Choice {
  let latest = initial
  const isOpen = ({ runtime }: WorkspaceState) => runtime.project?.id === projectId
  if (!isOpen(store.getState())) return () => latest
  const unsubscribe = store.subscribe((state) => {
    // A project that is opened again shows its saved options at first.
    if (isOpen(state)) latest = select(state)
    else unsubscribe()
  })
  return () => {
    unsubscribe()
    return latest
  }
}
