import type { QueryClient } from '@tanstack/react-query'
import type { StoreApi } from 'zustand/vanilla'
import type { WorkspaceState } from './workspace-state'

/** The context of every action. After an `await`, read the state from the store again. */
export interface Workspace {
  readonly store: StoreApi<WorkspaceState>
  /** Shared with the sidebar and the other pages. */
  readonly queryClient: QueryClient
  /** Does nothing once the user has left the workspace. */
  readonly navigate: (path: string) => void
}

/** The project id used until the service has created the project. */
export const NEW_BRIEF = ''
