import type { QueryClient } from '@tanstack/react-query'
import type { StoreApi } from 'zustand/vanilla'
import type { WorkspaceState } from './workspace-state'

/** What every operation works with. After a wait it reads the state from the store anew. */
export interface Workspace {
  readonly store: StoreApi<WorkspaceState>
  /** Shared with the sidebar and the other pages. */
  readonly queryClient: QueryClient
  /** Does nothing once the user has left the workspace. */
  readonly navigate: (path: string) => void
}

/** Takes the place of a project's id until the service has made the project. */
export const NEW_BRIEF = ''
