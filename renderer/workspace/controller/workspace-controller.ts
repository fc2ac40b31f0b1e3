import type { StoreApi } from 'zustand/vanilla'
import type { WorkspaceOperations } from './workspace-operations'
import type { WorkspaceState } from './workspace-state'

export interface WorkspaceController {
  readonly store: StoreApi<WorkspaceState>
  readonly operations: WorkspaceOperations
  start(): void
  stop(): void
  /** The page's address changed; `search` is its query. */
  visit(search: string): void
}
