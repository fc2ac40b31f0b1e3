import type { QueryClient } from '@tanstack/react-query'
import type { StoreApi } from 'zustand/vanilla'
import type { UnsentWork } from '../../composer/drafts/unsent-work'
import type { WorkspaceState, WorkspaceToast } from './workspace-state'

/** The context of every action. After an `await`, read the state from the store again. */
export interface Workspace {
  readonly store: StoreApi<WorkspaceState>
  /** Shared with the sidebar and the other pages. */
  readonly queryClient: QueryClient
  /** The drafts of every project. Those of the open one are edited in the store. */
  readonly unsentWork: StoreApi<UnsentWork>
  /** Whether the page shows the project; false for every project on another page. */
  readonly isOpen: (projectId: string) => boolean
  /** Does nothing once the user has left the workspace. */
  readonly navigate: (path: string) => void
  /** Shows the toast on whichever page the user is. */
  readonly showToast: (toast: WorkspaceToast) => void
}

/** The project id used until the service has created the project. */
export const NEW_BRIEF = ''
